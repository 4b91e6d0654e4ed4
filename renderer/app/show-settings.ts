import { useEffect, useRef } from 'react'
import { create } from 'zustand'
import { takeFocus } from '../ui/behaviour/keep-focus.ts'
import { useApp } from './store.ts'

/** The cards that other screens lead to. */
export type SettingsPlace = 'settings-iphone' | 'settings-google-workspace' | 'settings-team'

const useSought = create<{ place: SettingsPlace | null }>(() => ({ place: null }))

/** Opens the settings at one of their cards. */
export function showSettings(place: SettingsPlace): void {
  useSought.setState({ place })
  useApp.getState().setView('settings')
}

/** For a card: it comes to the top of the window when it is the one that was sought. */
export function useSettingsPlace(place?: SettingsPlace) {
  const card = useRef<HTMLElement>(null)
  const isSought = useSought((sought) => place !== undefined && sought.place === place)
  useEffect(() => {
    if (!isSought) return
    card.current!.scrollIntoView({ block: 'start' })
    takeFocus(card.current!)
    useSought.setState({ place: null })
  }, [isSought])
  return card
}
