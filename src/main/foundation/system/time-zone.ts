/**
 * The runtime asks the system for its time zone once, and again whenever this variable is set or deleted. Without that,
 * whoever travels would keep the hours of the place where Ombrel was started.
 */
export function noticeTimeZone(): void {
  if (!process.env.TZ) delete process.env.TZ
}
