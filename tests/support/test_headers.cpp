// Gives the precompiled test framework a target to belong to.
