/** The arguments with which Node starts Ombrel in the browser, from the project's folder. */
export const DESK_COMMAND = [
  // Otherwise, Node would first collect garbage just before it sends the first page, which takes 4 ms.
  '--min-semi-space-size=2',
  'dist/core/ombrel.cjs',
]
