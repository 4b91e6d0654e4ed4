/** Several subscriptions as one: the function that ends all of them. */
export function together(...ends: (() => void)[]): () => void {
  return () => {
    for (const end of ends) end()
  }
}
