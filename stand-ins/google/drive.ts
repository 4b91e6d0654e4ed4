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

export function listFiles() {
  return { files: FILES.map(({ text, ...file }) => file) }
}

export function getFile(id: unknown) {
  return FILES.find((file) => file.id === id) ?? null
}
