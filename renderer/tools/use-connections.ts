import { useCallback, useEffect, useState } from 'react'
import type { Usage } from '../../src/shared/contract/gateway.ts'
import { inOrder } from '../app/late-answers.ts'
import { showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { useToday } from '../ui/behaviour/use-now.ts'
import { languageNow } from '../ui/language.ts'
import type { Connections } from './tool-state.ts'

export interface KnownTools extends Connections {
  /** The last attempt to ask the vault what is connected has failed. */
  hasFailed: boolean
  usage: Usage | null
  /** The skills that the local service has, and those of them that the assistant must not use. */
  skills: string[] | null
  skillsOff: string[]
}

const NOT_CHANGED = { en: "Couldn't change that tool — try again.", zh: '没改成，再试一次。' }

const NOTHING: KnownTools = {
  hasFailed: false,
  providers: null,
  expired: [],
  connectable: null,
  google: null,
  usage: null,
  skills: null,
  skillsOff: [],
}

type Answers = Omit<KnownTools, 'hasFailed'>

/** What there is to know. Each is asked for by itself, since some of the answers come from far away. */
const SOURCES: { [Part in keyof Answers]: () => Promise<Answers[Part] | null> } = {
  providers: ombrel.tools.connections,
  expired: ombrel.tools.expiredConnections,
  connectable: ombrel.tools.connectProviders,
  google: ombrel.google.health,
  usage: ombrel.tools.usage,
  skills: async () => (await ombrel.tools.skills()).map(({ id }) => id),
  skillsOff: ombrel.tools.disabledSkills,
}

/** Returns what is known about the tools, and reads it again after each change of the connections. */
export function useConnections() {
  const [known, setKnown] = useState(NOTHING)
  const [begin] = useState(() => {
    const orders = new Map(Object.keys(SOURCES).map((part) => [part, inOrder()]))
    return (part: string) => orders.get(part)!()
  })

  const load = useCallback(async () => {
    const requests = Object.entries(SOURCES).map(async ([part, read]) => {
      const isInOrder = begin(part)
      const answer = await read().catch(() => null)
      if (!isInOrder()) return
      // What can't be read stays as it was last known.
      if (answer !== null) setKnown((last) => ({ ...last, [part]: answer }))
      if (part === 'providers') setKnown((last) => ({ ...last, hasFailed: answer === null }))
    })
    await Promise.all(requests)
  }, [begin])

  const today = useToday()
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was used this month is read again each day
  useEffect(() => {
    void load()
    return ombrel.account.onConnectionsChanged(load)
  }, [load, today])

  /** Lets the assistant use a skill, or keeps it from doing so. */
  async function setSkillEnabled(id: string, isOn: boolean): Promise<void> {
    const isInOrder = begin('skillsOff')
    const change = (isNowOn: boolean) =>
      setKnown((last) => {
        const others = last.skillsOff.filter((other) => other !== id)
        return { ...last, skillsOff: isNowOn ? others : [...others, id] }
      })
    change(isOn)
    try {
      const skillsOff = await ombrel.tools.setSkillEnabled(id, isOn)
      if (isInOrder()) setKnown((last) => ({ ...last, skillsOff }))
    } catch (error) {
      change(!isOn)
      showFailure(error, NOT_CHANGED[languageNow()])
    }
  }

  return { known, load, setSkillEnabled }
}
