// The page of a test names itself, so that nobody has to make a company and its Admin first.
history.replaceState(null, '', '#qltest')
