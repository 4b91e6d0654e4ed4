// How the assistant speaks and looks belongs to the account; which agents it works with, to the machine.

import { existsSync } from 'node:fs'
import type { AssistantSettings } from '../../shared/contract/settings.ts'
import { ASSISTANT_DEFAULTS } from '../../shared/defaults.ts'
import { knownFields } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { entriesOf } from '../foundation/read-folder.ts'
import { changeGroup, getSettings } from '../foundation/settings.ts'
import { stateFile } from '../foundation/state-file.ts'

const { personaTone, addressAs, personaNotes, avatar, ...MACHINE_DEFAULTS } = ASSISTANT_DEFAULTS
const PERSONA_DEFAULTS = { personaTone, addressAs, personaNotes, avatar }

type Persona = Partial<typeof PERSONA_DEFAULTS>

const personaPath = () => dataPath('bot', 'persona.json')
const file = stateFile<Persona>(personaPath, (stored) => knownFields(PERSONA_DEFAULTS, stored))

export function getAssistantSettings(): AssistantSettings {
  return {
    ...ASSISTANT_DEFAULTS,
    ...knownFields(MACHINE_DEFAULTS, getSettings().assistant),
    ...(existsSync(personaPath()) ? file.read() : takeOverOldPersona()),
  }
}

export function setAssistantSettings(patch: Partial<AssistantSettings>): AssistantSettings {
  const merged = { ...getAssistantSettings(), ...knownFields(ASSISTANT_DEFAULTS, patch) }
  file.write(knownFields(PERSONA_DEFAULTS, merged))
  const machine = knownFields(MACHINE_DEFAULTS, patch)
  if (Object.keys(machine).length > 0) changeGroup('assistant', machine)
  return merged
}

/**
 * Earlier versions kept the persona in the settings of the machine. It belongs to the account that worked here then;
 * a new account on a shared machine starts with the defaults.
 */
function takeOverOldPersona(): Persona {
  const old = knownFields(PERSONA_DEFAULTS, getSettings().assistant)
  const persona = isEstablishedAccount() ? old : {}
  try {
    file.write(persona)
    if (Object.keys(persona).length > 0) {
      changeGroup('assistant', {
        personaTone: undefined,
        addressAs: undefined,
        personaNotes: undefined,
        avatar: undefined,
      })
    }
  } catch {
    // The store has logged it, and the next read tries again.
  }
  return persona
}

function isEstablishedAccount(): boolean {
  const ownPages = new Set(['MEMORY.md', 'PROFILE.md'])
  return (
    entriesOf(dataPath('memory')).some(({ name }) => name.endsWith('.md') && !ownPages.has(name)) ||
    entriesOf(dataPath('data', 'note-taking')).some(({ name }) => /^\d{4}-\d{2}-\d{2}$/.test(name))
  )
}
