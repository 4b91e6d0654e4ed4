/** The services of Google Workspace that Ombrel can use, with their names, in the order in which people see them. */
export const GOOGLE_SERVICES = {
  gmail: 'Gmail',
  calendar: 'Google Calendar',
  drive: 'Google Drive',
  docs: 'Google Docs',
  sheets: 'Google Sheets',
}

export type GoogleService = keyof typeof GOOGLE_SERVICES

export function isGoogleService(value: unknown): value is GoogleService {
  return typeof value === 'string' && Object.hasOwn(GOOGLE_SERVICES, value)
}
