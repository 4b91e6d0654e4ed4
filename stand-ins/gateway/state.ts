import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** What the hosted services remember. With a file it outlives the program. */
interface HostedState {
  /** By user id, then by provider. That there is a credential is all that is kept of it. */
  connections: Record<string, Record<string, { scopes: string[] }>>
  usage: Record<string, { month: string; seconds: number; meetings: number }>
  teams: Team[]
}

export interface Team {
  name: string
  inviteToken: string
  autoJoinDomain: string | null
  members: { user_id: string; email: string; role: 'admin' | 'member'; joined_at: string }[]
  pending: { id: string; email: string; expires_at: string }[]
}

export interface HostedMemory {
  state: HostedState
  save(): void
}

export function openMemory(file: string | undefined): HostedMemory {
  const state: HostedState = { connections: {}, usage: {}, teams: [], ...(file && read(file)) }
  return {
    state,
    save() {
      if (!file) return
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(`${file}.new`, JSON.stringify(state, null, 2))
      renameSync(`${file}.new`, file)
    },
  }
}

function read(file: string): Partial<HostedState> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return {}
    const kept = `${file}.bad-${Date.now()}`
    renameSync(file, kept)
    console.warn(`The gateway's memory was damaged. It begins anew, and the old one is kept as ${kept}.`)
    return {}
  }
}
