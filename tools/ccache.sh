#!/bin/sh
# Compiles with ccache. Deletes an outdated precompiled header first: ccache would identify the new one by it, instead of
# by the headers that it is made of, and return one that was made after another change.
output=
for argument; do
    case $output$argument in -o*.gch) rm -f "$argument" ;; esac
    output=
    [ "$argument" != -o ] || output=-o
done
exec ccache "$@"
