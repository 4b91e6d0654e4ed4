// Makes the clock of the application five minutes slow. The signal SIGUSR2 corrects it, so that for the application five minutes pass
// at once. Node loads this file before the application.

const LATE_MS = 5 * 60_000

const { now } = Date
Date.now = () => now() - LATE_MS
process.once('SIGUSR2', () => {
  Date.now = now
})
