// The thread that reads and changes the settings of other applications. Some have tens of megabytes, which would block the core.

import { answerCalls } from '../foundation/thread-calls.ts'
import { addOwnEntry, readOwnEntry, removeOwnEntry } from './own-entry.ts'
import { retireFile } from './retire-file.ts'

const calls = { readOwnEntry, addOwnEntry, removeOwnEntry, retireFile }

export type SettingsCalls = typeof calls

answerCalls<SettingsCalls>(calls)
