// Files of tests that run in one page, one after the other, would find what those before
// them had stored: a list that was put away stays so.

localStorage.clear();
