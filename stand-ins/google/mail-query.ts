import type { Mail } from './mailbox.ts'

const UNITS: Record<string, number> = { h: 3_600_000, d: 86_400_000, m: 30 * 86_400_000, y: 365 * 86_400_000 }

/** Whether a mail fits a query in Gmail's search language, as far as the stand-in knows it. All terms have to hold. */
export function matches(mail: Mail, query: string): boolean {
  const terms = query.match(/-?(?:\w+:)?(?:"[^"]*"|\S+)/g) ?? []
  return terms.every((term) => (term.startsWith('-') ? !holds(mail, term.slice(1)) : holds(mail, term)))
}

function holds(mail: Mail, term: string): boolean {
  const [, name = '', value = ''] = /^(?:(\w+):)?"?(.*?)"?$/.exec(term.toLowerCase()) ?? []
  const has = (label: string) => mail.labels.includes(label.toUpperCase())
  const header = (key: string) => (mail.headers[key] ?? '').toLowerCase().includes(value)
  const ageMs = Date.now() - mail.at
  const spanMs = Number.parseInt(value, 10) * (UNITS[value.at(-1)!] ?? 0)
  switch (name) {
    case 'in':
    case 'is':
    case 'label':
      return value === 'anywhere' || has(value) || (value === 'read' && !has('unread'))
    case 'category':
      return has(`category_${value}`)
    case 'from':
    case 'to':
    case 'subject':
      return header(name[0]!.toUpperCase() + name.slice(1))
    case 'newer_than':
      return ageMs < spanMs
    case 'older_than':
      return ageMs >= spanMs
    case 'after':
      return mail.at >= momentOf(value)
    case 'before':
      return mail.at < momentOf(value)
    default:
      return `${mail.headers.Subject} ${mail.text}`.toLowerCase().includes(value)
  }
}

/** A moment is given in seconds since 1970, or as a day such as 2026/3/14. */
function momentOf(value: string): number {
  return /^\d{6,}$/.test(value) ? Number(value) * 1000 : Date.parse(value.replaceAll('/', '-'))
}
