// Shows what the bench is doing, and ends it when it makes no progress.

const SILENCE_MS = 5 * 60_000

let step = ''
let silence: NodeJS.Timeout | undefined

/** Shows the next step. It has five minutes until the following one, or until `markProgress` is called. */
export function nextStep(name: string): void {
  console.log(`   ${name}…`)
  step = name
  markProgress()
}

export function markProgress(): void {
  clearTimeout(silence)
  silence = setTimeout(giveUp, SILENCE_MS)
}

function giveUp(): void {
  console.error(`The bench ends here, since nothing has come for five minutes of this step: ${step}`)
  process.exit(1)
}
