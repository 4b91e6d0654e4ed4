// Starts Ombrel in a browser page, which we call the desk.

import { enableCompileCache } from 'node:module'
import { join } from 'node:path'

// The compiled code is stored beside the sources, so that all later starts are faster.
enableCompileCache(join(import.meta.dirname, 'compiled'))
void import('./desk-application.ts')
