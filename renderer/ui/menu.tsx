// Actions that open from a button: <Menu trigger={<IconButton ... />}><MenuItem ... /></Menu>.

import { Check } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import type { ReactElement, ReactNode } from 'react'
import { classes } from './classes.ts'

interface MenuProps {
  /** The button that opens it; it has to pass on its properties and its ref, as Button and IconButton do. */
  trigger: ReactElement
  children: ReactNode
  side?: 'top' | 'bottom'
  align?: 'start' | 'center' | 'end'
  onOpenChange?: (open: boolean) => void
  /** false lets the press that closes the menu do what it does there. */
  modal?: boolean
  className?: string
}

export function Menu({
  trigger,
  children,
  side = 'bottom',
  align = 'end',
  onOpenChange,
  modal,
  className,
}: MenuProps) {
  return (
    <DropdownMenu.Root modal={modal} onOpenChange={onOpenChange}>
      <DropdownMenu.Trigger asChild>{trigger}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          side={side}
          align={align}
          sideOffset={4}
          collisionPadding={8}
          className={classes(
            'z-menu max-h-(--radix-dropdown-menu-content-available-height) max-w-80 min-w-44 animate-appear overflow-y-auto',
            'rounded-lg bg-card p-1 text-base text-ink shadow-float outline-none',
            className,
          )}
        >
          {children}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}

interface MenuItemProps {
  icon?: ReactNode
  children: ReactNode
  onSelect: () => void
  /** Set on items that are one of several choices. */
  checked?: boolean
  disabled?: boolean
  danger?: boolean
  /** Shown at the end: a key cap, a count. */
  trailing?: ReactNode
}

export function MenuItem({ icon, children, onSelect, checked, disabled, danger, trailing }: MenuItemProps) {
  const look = classes(
    'flex min-h-7 items-center gap-2 rounded-md px-2 py-1 outline-none data-disabled:opacity-45',
    danger ? 'text-danger data-highlighted:bg-danger/10' : 'data-highlighted:bg-ink/7',
  )
  const content = (
    <>
      {icon && <span className={classes('shrink-0', !danger && 'text-muted')}>{icon}</span>}
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {trailing && <span className="shrink-0 text-faint">{trailing}</span>}
    </>
  )
  if (checked === undefined) {
    return (
      <DropdownMenu.Item className={look} disabled={disabled} onSelect={onSelect}>
        {content}
      </DropdownMenu.Item>
    )
  }
  return (
    <DropdownMenu.CheckboxItem className={look} checked={checked} disabled={disabled} onSelect={onSelect}>
      {content}
      <Check size={14} className={classes('shrink-0', !checked && 'invisible')} aria-hidden />
    </DropdownMenu.CheckboxItem>
  )
}

/** Another control than a row, such as a Button. Pressing it leaves the menu open. */
export function MenuControl({
  children,
  onSelect,
  disabled,
}: {
  children: ReactElement
  onSelect: () => void
  disabled?: boolean
}) {
  const select = (event: Event) => {
    event.preventDefault()
    onSelect()
  }
  return (
    <DropdownMenu.Item asChild disabled={disabled} onSelect={select}>
      {children}
    </DropdownMenu.Item>
  )
}

export function MenuSeparator() {
  return <DropdownMenu.Separator className="mx-2 my-1 h-px bg-line" />
}

/** Text that can't be chosen: whose menu this is, or what the items below have in common. */
export function MenuLabel({ children }: { children: ReactNode }) {
  return (
    <DropdownMenu.Label className="truncate px-2 pt-1 pb-0.5 text-sm text-faint">
      {children}
    </DropdownMenu.Label>
  )
}
