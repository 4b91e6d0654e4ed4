import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** What the hosted services remember. With a file it outlives the program. */
interface HostedState {
  /** By user id, then by provider. That there is a credential is all that is kept of it. */
  connections: Record<string, Record<string, { scopes: string[] }>>
  usage: Record<string, { month: string; seconds: number; meetings: number }>
  teams: Team[]
  shares: Share[]
  /** What was sent to anybody, the latest first. */
  mails: Mail[]
  /** The users whom colleagues don't find when they share. */
  hidden: string[]
  /** What the user's machines leave for each other, sealed: by user id, then by name. */
  mailbox: Record<string, Record<string, SealedFile>>
  /** What the user's phone has sent and nobody has fetched yet, by user id. */
  phoneItems: Record<string, PhoneItem[]>
}

export interface SealedFile {
  /** The key that it was sealed with. */
  kid: string
  base64: string
}

export interface Mail {
  id: string
  at: string
  to: string
  subject: string
  markdown: string
}

export interface PhoneItem {
  id: string
  kind: 'meetings' | 'clips'
  /** The key that it was sealed with. */
  kid: string
  uploadedAt: string
  /** By name, in Base64. */
  files: Record<string, string>
}

/** A copy of a page or a meeting, under the names that the answers give its fields. */
export interface Share {
  id: string
  /** The address of the account that shares. */
  owner: string
  source_key: string
  kind: string
  title: string
  markdown: string
  assets: { name: string; mime?: string; data: string }[]
  message: string
  require_verify: boolean
  expires_at: string | null
  /** The notes that went out as an e-mail; false for a share that people open by their links. */
  notes_email: Record<string, unknown> | false
  shared_at: string
  updated_at: string
  people: {
    email: string
    sent_at: string
    send_error: string | null
    opened_at: string | null
    open_count: number
    installed: boolean
    /** The person's own. */
    link: string
  }[]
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
  const empty: HostedState = {
    connections: {},
    usage: {},
    teams: [],
    shares: [],
    mails: [],
    hidden: [],
    mailbox: {},
    phoneItems: {},
  }
  const state = { ...empty, ...(file && read(file)) }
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
