import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** Everything that the stand-in for the hosted services stores. */
interface HostedState {
  /** Who has signed in to Ombrel last, for the pages that act for the user or with them. */
  user: { name: string; email: string } | null
  /** The connected services by user id and name. The credentials themselves aren't stored. */
  connections: Record<string, Record<string, { scopes: string[] }>>
  usage: Record<string, { month: string; seconds: number; meetings: number }>
  teams: Team[]
  shares: Share[]
  /** All emails that were sent, the latest first. */
  mails: Mail[]
  /** The ids of users who don't want to be found by their colleagues. */
  hidden: string[]
  /** The encrypted files with which a user's machines synchronise, by user id and name. */
  mailbox: Record<string, Record<string, SealedFile>>
  /** The items that a user's phone has sent and the computer hasn't fetched yet, by user id. */
  phoneItems: Record<string, PhoneItem[]>
}

export interface SealedFile {
  /** The id of the key with which the file is encrypted. */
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
  /** The id of the key with which the files are encrypted. */
  kid: string
  uploadedAt: string
  /** The files by their names, in base64. */
  files: Record<string, string>
}

/** A shared copy of a page or a meeting. The fields have the names that the gateway's answers use. */
export interface Share {
  id: string
  /** The email address of the user who shares. */
  owner: string
  source_key: string
  kind: string
  title: string
  markdown: string
  assets: { name: string; mime?: string; data: string }[]
  message: string
  require_verify: boolean
  expires_at: string | null
  /** The notes that were sent in the email itself; false if the recipients open the copy with a link. */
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
    /** The person's own link. */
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
    user: null,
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
