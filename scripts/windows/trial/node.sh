#!/bin/bash
# Node.js for Windows, with paths as Linux writes them. Wine can't write to Linux's pipes: the output goes to a file.
windows() { [[ $1 == /* ]] && echo "Z:${1//\//\\}" || echo "$1"; }
values=()
for value in "$@"; do values+=("$(windows "$value")"); done
KESTAV_USER_DATA_DIR=$(windows "$KESTAV_USER_DATA_DIR")
KESTAV_DIALOG_ANSWERS=$(windows "$KESTAV_DIALOG_ANSWERS")
export KESTAV_USER_DATA_DIR KESTAV_DIALOG_ANSWERS NODE_OPTIONS=$WINE_NODE_OPTIONS NODE_PATH=$WINE_NODE_PATH
exec wine "$WINE_NODE" "${values[@]}" < /dev/null >> "$WINE_OUTPUT" 2>&1
