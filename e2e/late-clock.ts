// Loaded before the application: its clock begins five minutes late. A signal sets it right, and for the application
// five minutes have passed.

const LATE_MS = 5 * 60_000

const { now } = Date
Date.now = () => now() - LATE_MS
process.once('SIGUSR2', () => {
  Date.now = now
})
