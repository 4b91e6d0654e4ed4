import { useSyncExternalStore } from 'react'
import { classes } from '../ui/classes.ts'
import { Logo } from '../ui/logo.tsx'
import { currentFace, watchFace } from './face.ts'

/**
 * The face of the assistant. The circle around it is 6 px wider than `size`. A screen reader skips the face, since the name of the
 * assistant stands beside it.
 */
export function BotAvatar({ size = 16, className }: { size?: number; className?: string }) {
  const face = useSyncExternalStore(watchFace, currentFace)
  if (face.kind === 'mark') return <Logo size={size} className={classes('shrink-0 text-accent', className)} />
  return (
    <span
      aria-hidden
      className={classes(
        'inline-flex shrink-0 items-center justify-center overflow-hidden rounded-full',
        face.kind !== 'photo' && 'bg-accent/12 dark:bg-accent/35',
        className,
      )}
      style={{ width: size + 6, height: size + 6 }}
    >
      {face.kind === 'emoji' && <span style={{ fontSize: size * 0.72, lineHeight: 1 }}>{face.text}</span>}
      {'src' in face && (
        <img
          src={face.src}
          alt=""
          draggable={false}
          className={classes('size-full', face.kind === 'animal' ? 'object-contain p-0.5' : 'object-cover')}
        />
      )}
    </span>
  )
}
