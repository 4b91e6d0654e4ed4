/** Combines the functions that end several subscriptions into one that ends them all. */
export function together(...ends: (() => void)[]): () => void {
  return () => {
    for (const end of ends) end()
  }
}
