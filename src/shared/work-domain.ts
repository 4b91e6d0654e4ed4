// The domain of somebody's email address, and whether it says for which company they work.

/** Domains on which anybody can have an address, so that they say nothing about a company. */
const PUBLIC_MAIL = new Set(
  `gmail.com googlemail.com outlook.com hotmail.com live.com msn.com yahoo.com ymail.com rocketmail.com aol.com
  icloud.com me.com mac.com privaterelay.appleid.com proton.me protonmail.com pm.me fastmail.com zoho.com gmx.com gmx.de
  gmx.net web.de mail.com mail.ru yandex.com yandex.ru qq.com foxmail.com 163.com 126.com yeah.net sina.com sina.cn
  sohu.com 139.com`.split(/\s+/),
)

/** The domain of an email address; empty if it has none. */
export function domainOf(email = ''): string {
  return email.includes('@') ? email.slice(email.lastIndexOf('@') + 1).toLowerCase() : ''
}

/** The domain of the company behind an address; null for a private address or none. */
export function workDomainOf(email?: string): string | null {
  const domain = domainOf(email)
  return domain && !PUBLIC_MAIL.has(domain) ? domain : null
}
