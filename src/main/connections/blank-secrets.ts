// Servers repeat the keys and tokens that they were sent, for example in their errors.

const SHORTEST = 6
const SCHEME = /^(?:bearer|basic|token)\s+/i

/** The text with "•••" in place of each secret. */
export function withoutSecrets(text: string, secrets: string[]): string {
  return (
    secrets
      // A server may name the token without the word before it in its header, or break a long key into its lines.
      .flatMap((secret) => [secret, secret.replace(SCHEME, ''), ...secret.split(/\r?\n/)])
      .filter((secret) => secret.length >= SHORTEST)
      // A short secret may be the beginning of a long one, whose end would otherwise stay.
      .sort((one, other) => other.length - one.length)
      .reduce((blanked, secret) => blanked.replaceAll(secret, '•••'), text)
  )
}
