#!/usr/bin/env bash
# Writes public/fonts/inter-*.woff2 from Debian's fonts-inter, with python3-fonttools and python3-brotli: Latin and
# Cyrillic letters and the signs of the interface. One variable font would be smaller, but its letters stand unevenly.
set -euo pipefail
cd "$(dirname "$0")/../public/fonts"

letters=U+0020-007E,U+00A0-017F,U+0218-021B,U+0400-045F,U+0490-0491
signs=U+2010-2015,U+2018-201E,U+2020-2022,U+2026,U+2030,U+2039-203A,U+20AC,U+2122,U+2190-2199,U+21B5,U+2212,U+2260-2265
shapes=U+25A0-25FF,U+2605-2606,U+26A0,U+2713,U+2717
for weight in 400:Regular 500:Medium 600:SemiBold 700:Bold; do
    /usr/bin/python3 -m fontTools.subset "/usr/share/fonts/opentype/inter/Inter-${weight#*:}.otf" \
        --unicodes="$letters,$signs,$shapes" --layout-features=kern,mark,mkmk,ccmp,locl,tnum \
        --flavor=woff2 --output-file="inter-${weight%:*}.woff2"
done
