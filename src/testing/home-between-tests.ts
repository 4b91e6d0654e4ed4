// The home folder of a file with tests, while none of its tests has another one. Work that a test has left behind goes on here.

import { makeOwnFolder } from './own-folder.ts'

process.env.HOME = makeOwnFolder('between-tests')
