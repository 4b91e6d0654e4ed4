import { KeyCap } from '../ui/key-cap.tsx'
import { shortcutHint } from '../ui/shortcut.ts'
import { useKeysWork } from './global-keys.ts'

/** Names keys that work in every application, as long as they do. */
export function GlobalKeyCap({ keys }: { keys: string }) {
  return useKeysWork(keys) && <KeyCap>{shortcutHint(keys)}</KeyCap>
}
