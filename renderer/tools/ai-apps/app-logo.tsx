import { AppIcon } from '../../ui/app-icon.tsx'

const PICTURES = import.meta.glob<string>('./pictures/*.svg', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
})

/** The logo of an AI application. Some have none that may be used, and show their first letter. */
export function AppLogo({ id, name, size = 32 }: { id: string; name: string; size?: number }) {
  return <AppIcon name={name} logo={PICTURES[`./pictures/${id}.svg`]} size={size} />
}
