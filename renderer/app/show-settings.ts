import { useEffect, useRef } from 'react'
import { create } from 'zustand'
import { useApp } from './store.ts'

/** The cards of the settings that other screens have a link to. */
export type SettingsPlace =
  'settings-iphone' | 'settings-google-workspace' | 'settings-servers' | 'settings-team'

const useSought = create<{ place: SettingsPlace | null }>(() => ({ place: null }))

/** Opens the settings and scrolls to one of their cards. */
export function showSettings(place: SettingsPlace): void {
  useSought.setState({ place })
  useApp.getState().setView('settings')
}

/** Returns the `ref` for a card of the settings. The card scrolls to the top when `showSettings` was called with its place. */
export function useSettingsPlace(place?: SettingsPlace) {
  const card = useRef<HTMLElement>(null)
  const isSought = useSought((sought) => place !== undefined && sought.place === place)
  useEffect(() => {
    if (!isSought) return
    card.current!.scrollIntoView({ block: 'start' })
    // The button that has led here may still be there and have the focus, for instance in the sidebar.
    card.current!.focus({ preventScroll: true })
    useSought.setState({ place: null })
  }, [isSought])
  return card
}
