/**
 * Whether agents may get work, and what Ombrel tells them with it, without the user having asked for one. Whoever uses a language model on
 * this machine wants their words to stay on it, and the models of agents are elsewhere.
 */
export function mayWorkUnasked(): boolean {
  const { OMBREL_MODEL_URL: address = '' } = process.env
  const isHere = /^(?:localhost|127\.[\d.]+|0\.0\.0\.0|\[::1?\])$/
  return !URL.canParse(address) || !isHere.test(new URL(address).hostname)
}
