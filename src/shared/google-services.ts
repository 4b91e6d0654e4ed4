/** The services of Google Workspace that Ombrel can use, in the order in which people see them, by their names. */
export const GOOGLE_SERVICES = {
  gmail: 'Gmail',
  calendar: 'Google Calendar',
  drive: 'Google Drive',
  docs: 'Google Docs',
  sheets: 'Google Sheets',
}

export type GoogleService = keyof typeof GOOGLE_SERVICES
