import { readSetting } from '../foundation/settings.ts'

/**
 * Whether Ombrel may say nothing unasked in this hour, from 0 to 23. If both hours are the same, there is no quiet
 * time.
 */
export function isQuietHour(hour: number): boolean {
  const { quietStart, quietEnd } = readSetting('heartbeat')
  if (quietStart > quietEnd) return hour >= quietStart || hour < quietEnd
  return hour >= quietStart && hour < quietEnd
}
