// What is on its way to becoming a page: reading and distilling a document can take minutes, and the user goes on
// with something else meanwhile.

import { create } from 'zustand'

/** The names of what is being added. */
export const useAdding = create<{ names: string[] }>(() => ({ names: [] }))

export async function whileAdding<Result>(names: string[], work: () => Promise<Result>): Promise<Result> {
  useAdding.setState((adding) => ({ names: [...adding.names, ...names] }))
  try {
    return await work()
  } finally {
    useAdding.setState((adding) => ({ names: withoutEach(adding.names, names) }))
  }
}

/** Two documents can have the same name. */
function withoutEach(all: string[], done: string[]): string[] {
  const left = [...all]
  for (const name of done) left.splice(left.indexOf(name), 1)
  return left
}
