// The part of an address that says for whom somebody works. A team can let everybody in who has the same one.

const PUBLIC_MAIL = new Set([
  'gmail.com',
  'googlemail.com',
  'outlook.com',
  'hotmail.com',
  'live.com',
  'msn.com',
  'yahoo.com',
  'icloud.com',
  'me.com',
  'qq.com',
  'foxmail.com',
  '163.com',
  '126.com',
  'sina.com',
  'proton.me',
  'protonmail.com',
  'privaterelay.appleid.com',
])

/** Empty for an address without one. */
export function domainOf(email = ''): string {
  return email.includes('@') ? email.slice(email.lastIndexOf('@') + 1).toLowerCase() : ''
}

/** Null where anybody can have an address. */
export function workDomainOf(email?: string): string | null {
  const domain = domainOf(email)
  return domain && !PUBLIC_MAIL.has(domain) ? domain : null
}
