// Starts Ombrel on the desk.

import { enableCompileCache } from 'node:module'
import { join } from 'node:path'

// What the first start has compiled lies beside the code, for all others.
enableCompileCache(join(import.meta.dirname, 'compiled'))
void import('./desk-application.ts')
