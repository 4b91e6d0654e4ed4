/** The address of a page or an interface of Google. With OMBREL_GOOGLE_URL, the stand-in for the gateway has them all. */
export function googleAddress(host: string, path: string): string {
  const { OMBREL_GOOGLE_URL: standIn } = process.env
  return standIn ? `${standIn}/${host}${path}` : `https://${host}${path}`
}
