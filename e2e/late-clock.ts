// Lets the clock of the application be five minutes slow for a while. The signal SIGUSR2 sets it back, and the next one corrects it, so that
// for the application five minutes pass at once. Node loads this file before the application.

const LATE_MS = 5 * 60_000

const { now } = Date
let late = 0
Date.now = () => now() - late
process.on('SIGUSR2', () => {
  late = LATE_MS - late
})
