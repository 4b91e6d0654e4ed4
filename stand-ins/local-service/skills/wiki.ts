// Reads the user's knowledge pages for other programs. The search is that of the running application.

import { globSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { inData, readJson } from '../data-folder.ts'
import type { Skill } from './skill.ts'

const MOST_PAGES = 200
/** Nothing that may repeat the user's mail is for other programs. */
const QUOTES_MAIL = /^---\n(?:(?!---).*\n)*quotesMail: *true *\n/

export const wiki: Skill = {
  id: 'wiki',
  name: 'Knowledge',
  tools: {
    search: {
      about:
        "Searches the user's knowledge pages, past meetings included. Arguments: query; wiki, to search only that one.",
      run: ({ query, wiki }) => search({ query, wiki }),
    },
    list_pages: {
      about: 'Lists the knowledge pages, the newest first. Arguments: wiki, to list only that one.',
      run: ({ wiki }) => ({ pages: listPages(wiki) }),
    },
    read_page: {
      about: 'Returns a whole page. Arguments: wiki and relPath, as search and list_pages return them.',
      run: ({ wiki, relPath }) => {
        const page = listPaths().find((path) => path === `${wiki}/${relPath}`)
        if (!page) throw new Error('There is no such page.')
        return read(page)
      },
    },
  },
}

async function search(wanted: object): Promise<unknown> {
  const endpoint = readJson<{ url: string; token: string }>(inData('app.endpoint.json'))
  if (!endpoint) throw new Error("Ombrel isn't running. Open it, then search again.")
  const answer = await fetch(`${endpoint.url}/v1/search`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${endpoint.token}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(wanted),
  })
  const { error, hits } = (await answer.json()) as { error?: string; hits?: unknown[] }
  if (error) throw new Error(`The search failed: ${error}`)
  return { hits }
}

function listPages(only: unknown) {
  return listPaths()
    .map((path) => ({ path, changed: statSync(join(inData('wiki'), path)).mtimeMs }))
    .sort((one, other) => other.changed - one.changed)
    .map(({ path }) => ({ wiki: path.split('/')[0], relPath: path.replace(/^[^/]*\//, '') }))
    .filter(({ wiki }) => !only || wiki === only)
    .slice(0, MOST_PAGES)
}

function listPaths(): string[] {
  return globSync('*/{wiki,raw}/**/*.md', { cwd: inData('wiki') }).filter(
    (path) => !path.includes('/assets/') && !QUOTES_MAIL.test(read(path)),
  )
}

const read = (path: string) => readFileSync(join(inData('wiki'), path), 'utf8')
