// Each test file has a home folder of its own between its tests, so that work that a test has left behind can't disturb other files,
// nor change what belongs to the person who runs the tests.

import { useOwnHome } from './own-home.ts'

useOwnHome('between-tests')
