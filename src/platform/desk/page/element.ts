type Properties<Tag extends keyof HTMLElementTagNameMap> = Partial<
  Omit<HTMLElementTagNameMap[Tag], 'style' | 'dataset'>
> & { data?: Record<string, string> }

export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  { data, ...properties }: Properties<Tag> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const made = document.createElement(tag)
  Object.assign(made, properties)
  Object.assign(made.dataset, data)
  made.append(...children)
  return made
}

/** Removes the elements of things that are no longer present. */
export function eraseGone(drawn: Map<number, HTMLElement>, present: { id: number }[]): void {
  for (const [id, shown] of drawn) {
    if (present.some((one) => one.id === id)) continue
    shown.remove()
    drawn.delete(id)
  }
}

/** Makes an element of markup. Only for Ombrel's own drawings, never for markup from outside. */
export function drawing(markup: string): SVGElement {
  const holder = document.createElement('div')
  holder.innerHTML = markup
  return holder.firstElementChild as SVGElement
}
