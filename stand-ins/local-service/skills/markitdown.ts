import { readFileSync } from 'node:fs'
import type { Skill } from './skill.ts'

interface Notebook {
  cells: { cell_type: string; source: string | string[] }[]
}

export const markitdown: Skill = {
  id: 'markitdown',
  name: 'Document converter',
  tools: {
    status: { about: 'Whether the converter is ready.', run: () => ({ ready: true }) },
    convert: {
      about: 'Turns a document into Markdown. Arguments: path.',
      run: ({ path }) => {
        const file = String(path)
        // For all other documents, the application uses its own readers.
        if (!file.endsWith('.ipynb')) return { error: 'Only notebooks are converted here.' }
        const { cells } = JSON.parse(readFileSync(file, 'utf8')) as Notebook
        const parts = cells.map(({ cell_type, source }) => {
          const text = [source].flat().join('')
          return cell_type === 'code' ? `\`\`\`\n${text}\n\`\`\`` : text
        })
        return { markdown: parts.join('\n\n') }
      },
    },
  },
}
