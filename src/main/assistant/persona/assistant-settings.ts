// The settings for how the assistant speaks and looks (its persona), and for the coding agents that it works with.

import { existsSync } from 'node:fs'
import type { AssistantSettings } from '../../../shared/contract/settings.ts'
import { ASSISTANT_DEFAULTS } from '../../../shared/defaults.ts'
import { knownFields } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { changeSettings, readSetting } from '../../foundation/settings.ts'
import { stateFile } from '../../foundation/state-file.ts'

const { personaTone, addressAs, personaNotes, avatar, ...AGENT_DEFAULTS } = ASSISTANT_DEFAULTS
const PERSONA_DEFAULTS = { personaTone, addressAs, personaNotes, avatar }

type Persona = Partial<typeof PERSONA_DEFAULTS>

const personaPath = () => dataPath('bot', 'persona.json')
const file = stateFile<Persona>(personaPath, (stored) => knownFields(PERSONA_DEFAULTS, stored))

export function getAssistantSettings(): AssistantSettings {
  return {
    ...ASSISTANT_DEFAULTS,
    ...knownFields(AGENT_DEFAULTS, readSetting('assistant')),
    ...(existsSync(personaPath()) ? file.read() : takeOverOldPersona()),
  }
}

export function setAssistantSettings(patch: Partial<AssistantSettings>): AssistantSettings {
  const merged = { ...getAssistantSettings(), ...knownFields(ASSISTANT_DEFAULTS, patch) }
  file.write(knownFields(PERSONA_DEFAULTS, merged))
  const ofAgents = knownFields(AGENT_DEFAULTS, patch)
  if (Object.keys(ofAgents).length > 0) changeSettings({ assistant: ofAgents })
  return merged
}

/** Moves the persona into its own file. Earlier versions kept it among the other settings. */
function takeOverOldPersona(): Persona {
  const persona = knownFields(PERSONA_DEFAULTS, readSetting('assistant'))
  try {
    file.write(persona)
    if (Object.keys(persona).length > 0) {
      changeSettings({
        assistant: {
          personaTone: undefined,
          addressAs: undefined,
          personaNotes: undefined,
          avatar: undefined,
        },
      })
    }
  } catch {
    // The next read tries again.
  }
  return persona
}
