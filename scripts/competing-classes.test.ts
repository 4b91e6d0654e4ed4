// A building block adds the classes that it is given to its own. When both set the same property, the order in the style sheet
// decides and not the caller, so such a class may work today and do nothing tomorrow. What may differ has to be a property of the
// building block.

import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { __unstable__loadDesignSystem as loadClasses } from 'tailwindcss'
import { parseSync } from 'vite'
import { expect, test } from 'vitest'

const root = join(import.meta.dirname, '..')
const SHEET = join(root, 'renderer', 'ui', 'page.css')

interface Node {
  type: string
  start: number
  [key: string]: unknown
}

/** Returns a node and everything in it. */
function all(node: unknown): Node[] {
  if (Array.isArray(node)) return node.flatMap(all)
  if (typeof node !== 'object' || node === null) return []
  const inner = Object.values(node).flatMap(all)
  return 'type' in node ? [node as Node, ...inner] : inner
}

const nameOf = (node: unknown) => (node as { name?: string } | null)?.name ?? ''
const wordsOf = (text: unknown) => (typeof text === 'string' ? text.split(/\s+/).filter(Boolean) : [])

/** An element that gets classes: those in the file itself, and whether the classes that the component is given come on top. */
interface Styled {
  tag: string
  place: string
  classes: string[]
  takesMore: boolean
}

interface Component {
  path: string
  name: string
  elements: Styled[]
}

function readComponents(path: string): Component[] {
  const text = readFileSync(path, 'utf8')
  const { body } = parseSync(path, text).program as unknown as { body: Node[] }
  const declarations = body.map((part) => (part.declaration ?? part) as Node)
  const constants = new Map(
    declarations.flatMap(({ declarations: made }) =>
      ((made as Node[] | undefined) ?? []).map(({ id, init }) => [nameOf(id), init] as const),
    ),
  )

  function classesIn(value: unknown): string[] {
    return all(value).flatMap((node) => {
      if (node.type === 'Literal') return wordsOf(node.value)
      if (node.type === 'TemplateElement') return wordsOf((node.value as { cooked: string }).cooked)
      return node.type === 'Identifier' ? classesIn(constants.get(nameOf(node))) : []
    })
  }

  return declarations
    .filter(({ type }) => type === 'FunctionDeclaration')
    .map((component) => {
      const elements = all(component).filter(({ type }) => type === 'JSXOpeningElement')
      const styled = elements.map(({ name, attributes, start }) => {
        const given = (attributes as Node[]).filter(
          (attribute) => attribute.type === 'JSXSpreadAttribute' || nameOf(attribute.name) === 'className',
        )
        return {
          tag: nameOf(name),
          place: `${path}:${text.slice(0, start).split('\n').length}`,
          classes: classesIn(given.filter(({ type }) => type === 'JSXAttribute')),
          takesMore: all(given).some((node) => node.type === 'Identifier' && nameOf(node) === 'className'),
        }
      })
      return { path, name: nameOf(component.id), elements: styled }
    })
}

test('no class that a building block is given competes with one of its own', async () => {
  const sheets = await loadClasses(readFileSync(SHEET, 'utf8'), {
    base: join(root, 'renderer', 'ui'),
    async loadStylesheet(id, base) {
      const path = id === 'tailwindcss' ? join(root, 'node_modules', id, 'index.css') : join(base, id)
      return { path, base, content: readFileSync(path, 'utf8') }
    },
  })
  const known = new Map<string, string[]>()
  /** The properties that a class sets, each with the state in which it does: "hover:color". */
  function effectsOf(name: string): string[] {
    const earlier = known.get(name)
    if (earlier) return earlier
    const [css] = sheets.candidatesToCss([name])
    const [rules = ''] = css?.split('@property') ?? []
    const state = name.slice(0, name.lastIndexOf(':') + 1)
    const properties = rules.matchAll(/^ +([a-z][a-z-]+): (?!.*!important)/gm)
    const effects = [...properties].map(([, property]) => state + property)
    known.set(name, effects)
    return effects
  }

  const files = globSync('renderer/**/*.tsx', { cwd: root }).filter((path) => !path.includes('.test.'))
  const components = files.flatMap(readComponents)
  // A name that several files use means the component of the same file.
  const find = (tag: string, path: string) =>
    components.find((other) => other.name === tag && other.path === path) ??
    components.find((other) => other.name === tag)
  function ownClasses(tag: string, user: string): string[] {
    const { path, elements } = find(tag, user) ?? { path: user, elements: [] }
    return elements
      .filter(({ takesMore }) => takesMore)
      .flatMap((element) => [...element.classes, ...ownClasses(element.tag, path)])
  }

  const competing = components.flatMap(({ path, elements }) =>
    elements.flatMap(({ tag, place, classes }) =>
      classes.flatMap((given) => {
        const effects = effectsOf(given)
        return ownClasses(tag, path)
          .filter((own) => own !== given && effectsOf(own).some((effect) => effects.includes(effect)))
          .map((own) => `${place} <${tag}>: ${given} against ${own}`)
      }),
    ),
  )
  expect(components.length).toBeGreaterThan(300)
  expect([...new Set(competing)]).toEqual([])
})
