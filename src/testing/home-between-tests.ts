// Each test file has a home folder of its own between its tests, so that work that a test has left behind can't disturb other files.

import { makeOwnFolder } from './own-folder.ts'

process.env.HOME = makeOwnFolder('between-tests')
