// The user's files in Google Drive. Ombrel's own client can only open those that the user has handed over.

import { inStandIn, readJson, writeWhole } from '../local-service/data-folder.ts'

const FILES = [
  {
    id: '1HarborlinePilotOffer0000001',
    name: 'Harborline pilot offer',
    mimeType: 'application/vnd.google-apps.document',
    text: 'Pilot in Rotterdam, Antwerp and Gdansk. Twelve weeks, 18,400 euros, sensors included.',
  },
  {
    id: '1DepotContacts000000000001',
    name: 'Depot contacts',
    mimeType: 'application/vnd.google-apps.spreadsheet',
    text: 'Depot,Contact\nRotterdam,Ines Duarte\nAntwerp,Bram Maes',
  },
]

const file = () => inStandIn('google-files.json')

export function handOver(ids: string[]): void {
  writeWhole(file(), JSON.stringify([...new Set([...handedOver(), ...ids])]))
}

export function handedOver(): string[] {
  return readJson<string[]>(file()) ?? []
}

export function listFiles() {
  return { files: FILES.map(({ text, ...file }) => file) }
}

export function getFile(id: unknown) {
  return FILES.find((file) => file.id === id) ?? null
}
