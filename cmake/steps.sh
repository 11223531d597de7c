# step NAME COMMAND...: says what comes, and keeps in `times` how long it took.
times=()
step() {
    local name=$1 start=$SECONDS
    shift
    echo "== $name"
    "$@"
    times+=("$name: $((SECONDS - start)) s")
}
