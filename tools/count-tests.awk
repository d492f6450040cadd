# Adds up the closing lines of all test programs in CTest's log. One that ended without any counts as one test.

/^\[  PASSED  \] [0-9]+ test/ { passed += $4 }
/^\[  FAILED  \] .* \([0-9]+ ms\)$/ { ++failed }
/^([^ ]+ )?pass [0-9]+$/ { passed += $NF }
/^([^ ]+ )?fail [0-9]+$/ { failed += $NF }
/^ *Tests .*\([0-9]+\)$/ || /^[0-9]+ passed, [0-9]+ failed$/ {
    for (i = 2; i <= NF; ++i) {
        if ($i ~ /^passed/) passed += $(i - 1)
        if ($i ~ /^failed/) failed += $(i - 1)
    }
}
/^Unable to find executable/ { failed += 1 }  # CTest goes on to say that it passed
/^Test (Passed|Failed)\.$/ {
    if ($2 == "Passed." && passed + failed == 0) passed = 1
    if ($2 != "Passed." && failed == 0) failed = 1
    all_passed += passed
    all_failed += failed
    passed = failed = 0
}
END { printf "%d passed, %d failed\n", all_passed, all_failed }
