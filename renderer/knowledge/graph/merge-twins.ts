/*
 * Drops repeated people and projects, remembers which node stands in for each, then points the
 * links at those nodes. The nodes must be filtered first, since the links rely on the finished
 * `twins`.
 */
import type { KnowledgeGraph } from '../../../src/shared/contract/wiki.ts'
import { nameCase } from '../../../src/shared/words/name-case.ts'

const isEntity = (kind: string) => kind === 'person' || kind === 'project'

/** Makes one node of the pages that a person or project has in several wikis, with the links of all of them. */
export function mergeTwins({ nodes, links }: KnowledgeGraph): KnowledgeGraph {
  const firsts = new Map<string, string>()
  // From the id of a dropped node to the id of the one kept.
  const twins = new Map<string, string>()
  const kept = nodes.filter(({ id, kind, title }) => {
    if (!isEntity(kind)) return true
    const name = `${kind}:${title.trim().toLowerCase()}`
    const first = firsts.get(name)
    if (first === undefined) firsts.set(name, id)
    else twins.set(id, first)
    return first === undefined
  })
  const byEnds = new Map<string, KnowledgeGraph['links'][number]>()
  for (const link of links) {
    const source = twins.get(link.source) ?? link.source
    const target = twins.get(link.target) ?? link.target
    const ends = JSON.stringify([source, target])
    // A link between two twins would now join a node to itself. Links in opposite directions both
    // stay.
    if (source !== target && !byEnds.has(ends)) byEnds.set(ends, { source, target })
  }
  // Copies the node, so the input keeps its titles.
  const named = kept.map((node) => (isEntity(node.kind) ? { ...node, title: nameCase(node.title) } : node))
  return { nodes: named, links: [...byEnds.values()] }
}
