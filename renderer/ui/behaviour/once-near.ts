// Lets a long list draw an element only when the user scrolls near it. All elements of a scrolling area share one observer, because
// thousands of observers would take longer than drawing everything at once.

const NEAR = '1000px'

const actions = new WeakMap<Element, () => void>()
const observers = new WeakMap<Element, IntersectionObserver>()

/** Calls `act` once, when the element comes near the visible part of its scrolling area. Returns a function that cancels this. */
export function onceNear(element: Element, scroller: Element, act: () => void): () => void {
  const observer =
    observers.get(scroller) ?? new IntersectionObserver(runActions, { root: scroller, rootMargin: NEAR })
  observers.set(scroller, observer)
  actions.set(element, act)
  observer.observe(element)
  return () => observer.unobserve(element)
}

function runActions(entries: IntersectionObserverEntry[], observer: IntersectionObserver): void {
  for (const { target, isIntersecting } of entries) {
    if (!isIntersecting) continue
    observer.unobserve(target)
    actions.get(target)?.()
  }
}
