import { Toggle } from '../ui/fields/toggle.tsx'
import { SettingRow } from '../ui/setting-row.tsx'

interface ToggleRowProps {
  title: string
  subtitle?: string
  checked: boolean
  onChange: (isOn: boolean) => void
  disabled?: boolean
}

/** A row with a switch, for a setting that is on or off. */
export function ToggleRow({ title, subtitle, ...toggle }: ToggleRowProps) {
  return (
    <SettingRow title={title} subtitle={subtitle}>
      <Toggle label={title} {...toggle} />
    </SettingRow>
  )
}
