import { KeyCap } from '../ui/key-cap.tsx'
import { shortcutHint } from '../ui/shortcut.ts'
import { useKeysWork } from './global-keys.ts'

/** Shows a shortcut that works in every application, unless another application has taken its keys. */
export function GlobalKeyCap({ keys }: { keys: string }) {
  return useKeysWork(keys) && <KeyCap>{shortcutHint(keys)}</KeyCap>
}
