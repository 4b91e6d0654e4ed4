// What the stand-in for Google Workspace has been told to do, by a test or by hand: ~/.ombrel/stand-in/gws.json.

import { rmSync } from 'node:fs'
import { inStandIn, readJson, writeWhole } from '../local-service/data-folder.ts'

export type GoogleFault =
  /** Google doesn't accept the sign-in any more. The next sign-in ends this fault. */
  | 'expired'
  /** The service isn't turned on in the user's Google project. */
  | 'api off'
  /** The user hasn't allowed Ombrel to use the service. */
  | 'no scope'
  | 'not found'
  | 'no network'
  | 'broken'
  /** The tool prints nothing, and only ends when it is killed. */
  | 'hangs'
  /** Google's page refuses the sign-in, since nobody has verified the application. */
  | 'blocked'
  | 'rejected client'
  /** The client isn't one for desktop applications. */
  | 'wrong client'
  /** The tool ends after the user has agreed, without a reason. */
  | 'breaks off'
  /** The sign-in is stored, but the tool then ends with an error. */
  | 'ends badly'

export interface GoogleTold {
  fault?: GoogleFault
  /** The service that has the fault, such as "gmail". Absent for all of them. */
  service?: string
  /** How long the tool waits before it does anything. */
  waitMs?: number
  /** Lacks some helpers. Absent for a later version, which has them all. */
  version?: '0.16'
}

const file = () => inStandIn('gws.json')

export function toldGoogle(): GoogleTold {
  return readJson<GoogleTold>(file()) ?? {}
}

export function faultOf(service: string): GoogleFault | undefined {
  const told = toldGoogle()
  return !told.service || told.service === service ? told.fault : undefined
}

/** Tells the stand-in what it does from now on. Without `what`, it works as usual again. */
export function tellGoogle(what?: GoogleTold): void {
  if (what) writeWhole(file(), JSON.stringify(what))
  else rmSync(file(), { force: true })
}
