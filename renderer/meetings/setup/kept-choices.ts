// What one set-up leaves for the next. Without storage every meeting begins without it.

const EXTRAS_KEY = 'ombrel.setup.alsoSpoken'
const SUMMARY_KEY = 'ombrel.setup.summaryLanguage'

export const keptExtras = () => readText(EXTRAS_KEY).split(',').filter(Boolean)
export const keptSummary = () => readText(SUMMARY_KEY)

export const keepExtras = (codes: string[]) => writeText(EXTRAS_KEY, codes.join(','))
export const keepSummary = (choice: string) => writeText(SUMMARY_KEY, choice)

function readText(key: string): string {
  try {
    return localStorage.getItem(key) ?? ''
  } catch {
    return ''
  }
}

function writeText(key: string, text: string): void {
  try {
    localStorage.setItem(key, text)
  } catch {}
}
