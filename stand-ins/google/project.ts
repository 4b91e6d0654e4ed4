// The Google project that the user creates on the stand-in for Google's console. Its services are off until they are turned on
// there. In all other projects, they are on.

import { inStandIn, readJson, writeWhole } from '../local-service/data-folder.ts'

export const OWN_PROJECT = 'ombrel-at-home'

const file = () => inStandIn('google-project.json')

const servicesOn = () => readJson<string[]>(file()) ?? []

/** The services have the names of their interfaces, such as "gmail.googleapis.com". */
export function turnOn(api: string): void {
  writeWhole(file(), JSON.stringify([...new Set([...servicesOn(), api])]))
}

export function isOn(api: string, project: string): boolean {
  return project !== OWN_PROJECT || servicesOn().includes(api)
}
