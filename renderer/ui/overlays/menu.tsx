// Menus. `Menu` opens from a button: <Menu trigger={<IconButton ... />}><MenuItem ... /></Menu>. `ContextMenu` opens with a right
// click.

import { Check } from 'lucide-react'
import * as PointerMenu from 'radix-ui/context-menu'
import * as DropdownMenu from 'radix-ui/dropdown-menu'
import {
  createContext,
  type FocusEvent,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  useContext,
} from 'react'
import { InertBackground } from '../behaviour/inert-background.ts'
import { classes } from '../classes.ts'

/** The library has separate components for both kinds of menu. An item finds here those of the menu that it is in. */
type Parts = Pick<typeof DropdownMenu, 'Item' | 'CheckboxItem' | 'Separator' | 'Label'>
const MenuParts = createContext<Parts>(DropdownMenu)

const PANEL =
  'z-menu max-w-80 min-w-44 animate-appear overflow-y-auto rounded-lg bg-card p-1 text-base text-ink shadow-float outline-none'

interface MenuProps {
  /** The button that opens the menu. It must pass on its properties and its ref, as `Button` and `IconButton` do. */
  trigger: ReactElement
  children: ReactNode
  side?: 'top' | 'bottom'
  align?: 'start' | 'center' | 'end'
  onOpenChange?: (open: boolean) => void
  /** Called when the menu has closed. Prevent the event if something else takes the focus, and not the button. */
  onClosed?: (event: Event) => void
  /** With false, a click outside closes the menu and also acts on what it hits. */
  modal?: boolean
  className?: string
}

export function Menu({
  trigger,
  children,
  side = 'bottom',
  align = 'end',
  onOpenChange,
  onClosed,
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
          onCloseAutoFocus={onClosed}
          onFocus={beginAtChosen}
          className={classes(PANEL, 'max-h-(--radix-dropdown-menu-content-available-height)', className)}
        >
          <InertBackground />
          {children}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}

/** A menu with a choice opens at what is chosen, so that Enter changes nothing. The library begins with the first item. */
function beginAtChosen(event: FocusEvent<HTMLElement>) {
  const { currentTarget: menu, target, relatedTarget } = event
  // The menu itself also gets the focus when the pointer leaves an item.
  const isOpening = target === menu && !menu.contains(relatedTarget)
  const chosen = isOpening && menu.querySelector<HTMLElement>('[role=menuitemradio][aria-checked=true]')
  if (!chosen) return
  event.preventDefault()
  chosen.focus()
}

interface ContextMenuProps {
  /** The element that the menu belongs to. It must pass on its properties and its ref. */
  area: ReactElement
  /** Called before the menu opens. Returns false if it should stay closed. */
  onOpen: (event: MouseEvent) => boolean
  /** Called when the menu has closed, so that a field that an item has opened can take the focus. */
  onClosed?: (event: Event) => void
  children: ReactNode
}

/** Opens with a right click, with the menu key of the keyboard and with `openContextMenu`. */
export function ContextMenu({ area, onOpen, onClosed, children }: ContextMenuProps) {
  return (
    <PointerMenu.Root>
      <PointerMenu.Trigger asChild onContextMenu={(event) => !onOpen(event) && event.preventDefault()}>
        {area}
      </PointerMenu.Trigger>
      <PointerMenu.Portal>
        <PointerMenu.Content
          collisionPadding={8}
          onCloseAutoFocus={onClosed}
          className={classes(PANEL, 'max-h-(--radix-context-menu-content-available-height)')}
        >
          <InertBackground />
          <MenuParts value={PointerMenu}>{children}</MenuParts>
        </PointerMenu.Content>
      </PointerMenu.Portal>
    </PointerMenu.Root>
  )
}

/** For a button inside the area that opens the same menu, since not every keyboard has a menu key. */
export function openContextMenu({ currentTarget }: MouseEvent): void {
  const { left: clientX, bottom: clientY } = currentTarget.getBoundingClientRect()
  currentTarget.dispatchEvent(
    new window.MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX, clientY }),
  )
}

interface MenuItemProps {
  icon?: ReactNode
  children: ReactNode
  onSelect: () => void
  /** Set on items that are one of several choices. */
  checked?: boolean
  danger?: boolean
}

export function MenuItem({ icon, children, onSelect, checked, danger }: MenuItemProps) {
  const { Item, CheckboxItem } = useContext(MenuParts)
  const look = classes(
    'flex min-h-7 items-center gap-2 rounded-md px-2 py-1 outline-none',
    danger ? 'text-danger data-highlighted:bg-danger/10' : 'data-highlighted:bg-ink/7',
  )
  const content = (
    <>
      {icon && <span className={classes('shrink-0', !danger && 'text-muted')}>{icon}</span>}
      <span className="min-w-0 flex-1 truncate">{children}</span>
    </>
  )
  if (checked === undefined) {
    return (
      <Item className={look} onSelect={onSelect}>
        {content}
      </Item>
    )
  }
  return (
    // The library's own items of a choice would need an element around all of them.
    <CheckboxItem role="menuitemradio" className={look} checked={checked} onSelect={onSelect}>
      {content}
      <Check size={14} className={classes('shrink-0', !checked && 'invisible')} aria-hidden />
    </CheckboxItem>
  )
}

/** Puts another control into a menu, such as a `Button`. The menu stays open when it is pressed. */
export function MenuControl({
  children,
  onSelect,
  disabled,
}: {
  children: ReactElement
  onSelect: () => void
  disabled?: boolean
}) {
  const { Item } = useContext(MenuParts)
  const select = (event: Event) => {
    event.preventDefault()
    onSelect()
  }
  return (
    <Item asChild disabled={disabled} onSelect={select}>
      {children}
    </Item>
  )
}

export function MenuSeparator() {
  const { Separator } = useContext(MenuParts)
  return <Separator className="mx-2 my-1 h-px bg-line" />
}

/** A text in a menu that can't be chosen, such as a heading for the items below it. */
export function MenuLabel({ children }: { children: ReactNode }) {
  const { Label } = useContext(MenuParts)
  return <Label className="truncate px-2 pt-1 pb-0.5 text-sm text-faint">{children}</Label>
}
