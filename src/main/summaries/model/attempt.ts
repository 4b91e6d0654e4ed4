import { tryOrLog } from '../../foundation/try-or-log.ts'

/** Runs one of several independent steps. When it fails, the others still run. */
export const attempt = (step: () => void) => tryOrLog('[finalize] not everything was filed', step)
