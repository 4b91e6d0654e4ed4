/*
 * Tells the user below the cards which global keys are worth remembering, and which ones another
 * application has taken. The sentence is put together from fragments, so that keys which don't
 * work are left out of it.
 */
import { ASK_KEYS, PALETTE_KEYS } from '../../src/shared/global-keys.ts'
import { useKeysHeldByOthers } from '../app/global-keys.tsx'
import { useHasDictationKeys } from '../dictation/dictation-settings.ts'
import { KeyCap } from '../ui/key-cap.tsx'
import { useLanguage } from '../ui/language.ts'
import { shortcut, shortcutHint } from '../ui/shortcut.ts'

const TEXTS = {
  en: {
    // Only called with 1 or 2, as the sentence is left out when the count is 0.
    remember: (count: number) => `${count === 2 ? 'Two keys' : 'One key'} to remember: `,
    // The hint about asking is dropped when another application holds those keys.
    speak: (canAsk: boolean) => `to speak (+Shift translate${canAsk ? ' · +Space ask' : ''})`,
    rest: 'for everything else',
    stop: '.',
    held: (keys: string[]) =>
      `Another application uses ${new Intl.ListFormat('en').format(keys)}, so Ombrel doesn't hear ${keys.length === 1 ? 'it' : 'them'}.`,
  },
  zh: {
    remember: (count: number) => (count === 2 ? '记住两个快捷键：' : '记住一个快捷键：'),
    speak: (canAsk: boolean) => `说话（+Shift 翻译${canAsk ? ' · +Space 提问' : ''}）`,
    rest: '做其他所有事',
    stop: '。',
    held: (keys: string[]) => `${keys.join('、')} 被别的应用占用了，Ombrel 收不到。`,
  },
}

export function KeysToRemember() {
  const texts = TEXTS[useLanguage()]
  const hasDictationKeys = useHasDictationKeys()
  const held = useKeysHeldByOthers()
  const hasPaletteKeys = !held.includes(PALETTE_KEYS)
  // Booleans become 0 or 1, so the sum is the number of keys in the sentence. If it is 0, the
  // palette keys are among the held ones, and the line about those still appears.
  const count = Number(hasDictationKeys) + Number(hasPaletteKeys)
  return (
    <div className="mt-3.5 space-y-1.5 text-center text-sm text-faint empty:hidden">
      {count > 0 && (
        <p>
          {texts.remember(count)}
          {hasDictationKeys && (
            <>
              <KeyCap>Ctrl</KeyCap> {texts.speak(!held.includes(ASK_KEYS))}
              {hasPaletteKeys && ' · '}
            </>
          )}
          {hasPaletteKeys && (
            <>
              <KeyCap>{shortcutHint(PALETTE_KEYS)}</KeyCap> {texts.rest}
            </>
          )}
          {texts.stop}
        </p>
      )}
      {held.length > 0 && <p>{texts.held(held.map(shortcut))}</p>}
    </div>
  )
}
