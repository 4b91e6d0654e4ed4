import { ASK_KEYS, PALETTE_KEYS } from '../../src/shared/global-keys.ts'
import { useKeysHeldByOthers } from '../app/global-keys.ts'
import { useHasDictationKeys } from '../dictation/dictation-settings.ts'
import { KeyCap } from '../ui/key-cap.tsx'
import { shortcut, shortcutHint } from '../ui/shortcut.ts'

export function KeysToRemember() {
  const hasDictationKeys = useHasDictationKeys()
  const held = useKeysHeldByOthers()
  const hasPaletteKeys = !held.includes(PALETTE_KEYS)
  const count = Number(hasDictationKeys) + Number(hasPaletteKeys)
  return (
    <div className="mt-3.5 space-y-1.5 text-center text-sm text-faint empty:hidden">
      {count > 0 && (
        <p>
          {count === 2 ? 'Two keys' : 'One key'} to remember:{' '}
          {hasDictationKeys && (
            <>
              <KeyCap>Ctrl</KeyCap> to speak (+Shift translate
              {!held.includes(ASK_KEYS) && ' · +Space ask'}){hasPaletteKeys ? ' · ' : '.'}
            </>
          )}
          {hasPaletteKeys && (
            <>
              <KeyCap>{shortcutHint(PALETTE_KEYS)}</KeyCap> for everything else.
            </>
          )}
        </p>
      )}
      {held.length > 0 && (
        <p>
          Another application uses {new Intl.ListFormat('en').format(held.map(shortcut))}, so Ombrel doesn't
          hear {held.length === 1 ? 'it' : 'them'}.
        </p>
      )}
    </div>
  )
}
