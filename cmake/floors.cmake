# Each floor stands on those before it and knows nothing of those after it. The peers know nothing of each other either.
set(PEERS cash inventory posting receivables sales/window pos)
set(FLOORS runtime/http runtime/serial addons runtime data reports cash inventory posting
    sales/core sales/totals sales/fiscal sales/selling sales receivables sales/window pos mainprog portal)
