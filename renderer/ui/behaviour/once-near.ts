// One observer for all elements in a scrolling area: thousands of observers would take longer than what they put off.

const NEAR = '1000px'

const actions = new WeakMap<Element, () => void>()
const observers = new WeakMap<Element, IntersectionObserver>()

/** Calls `act` when an element first comes near what its scrolling area shows. Returns the function that ends the wait. */
export function onceNear(element: Element, scroller: Element, act: () => void): () => void {
  const observer =
    observers.get(scroller) ?? new IntersectionObserver(tell, { root: scroller, rootMargin: NEAR })
  observers.set(scroller, observer)
  actions.set(element, act)
  observer.observe(element)
  return () => observer.unobserve(element)
}

function tell(entries: IntersectionObserverEntry[], observer: IntersectionObserver): void {
  for (const { target, isIntersecting } of entries) {
    if (!isIntersecting) continue
    observer.unobserve(target)
    actions.get(target)?.()
  }
}
