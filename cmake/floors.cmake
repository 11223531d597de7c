# Each floor stands on those before it and knows nothing of those after it.
set(FLOORS runtime/http runtime/serial addons runtime data reports sales/core sales/totals sales/fiscal cash inventory
    receivables posting sales pos mainprog portal)
