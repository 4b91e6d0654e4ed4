/**
 * Makes the runtime notice a new time zone. It asks the system for the time zone only once, and again whenever the
 * variable `TZ` is set or deleted. Users who travel would otherwise keep the time of the place where Ombrel was
 * started.
 */
export function noticeTimeZone(): void {
  if (!process.env.TZ) delete process.env.TZ
}
