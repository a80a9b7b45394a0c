# For scripts that start the program: runs the local server until they end, tells the program where it
# is, and leaves the ready account in $account and $password.
coproc server { exec "${bin:-build/release/bin}/quorli-server"; }
read -r ready <&"${server[0]}"
for word in $ready; do
  case $word in
    api_server=*) export QUORLI_API_SERVER=${word#*=} ;;
    chat_server=*) export QUORLI_CHAT_SERVER=${word#*=} ;;
    stock_*=* | quote_feed=*) name=${word%%=*} && export "QUORLI_${name^^}=${word#*=}" ;;
    account=*) account=${word#*=} ;;
    password=*) password=${word#*=} ;;
  esac
done
