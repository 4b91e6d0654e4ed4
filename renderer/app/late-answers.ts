// An answer of the core can come late: after a newer one, or when the screen that asked is closed. These functions ignore it
// then.

/**
 * For what the user changes here while answers are under way. Call the result as each request begins: it returns a function that
 * tells whether this request is still the newest. A change calls it too, so that no older answer takes the change back.
 */
export function newestOnly(): () => () => boolean {
  let newest = 0
  return () => {
    newest += 1
    const own = newest
    return () => own === newest
  }
}

/**
 * For what is only read, and for changes that stay although the next one fails. Call the result as each request begins: it
 * returns a function to call once the answer is there, which tells whether no later request was answered before.
 */
export function inOrder(): () => () => boolean {
  let asked = 0
  let last = 0
  return () => {
    asked += 1
    const own = asked
    return () => {
      if (own < last) return false
      last = own
      return true
    }
  }
}

/** Passes the answer to `take`, or calls `fail`. Returns a function after which neither happens. */
export function takeAnswer<Answer>(
  request: Promise<Answer>,
  take: (answer: Answer) => void,
  fail = () => {},
): () => void {
  let isWanted = true
  request.then(
    (answer) => isWanted && take(answer),
    () => isWanted && fail(),
  )
  return () => {
    isWanted = false
  }
}

/**
 * Sends a request after a pause, for instance when the user has stopped typing. Returns a function that cancels the request; an
 * answer that is already on its way is then ignored.
 */
export function askLater<Answer>(
  waitMs: number,
  ask: () => Promise<Answer>,
  take: (answer: Answer) => void,
): () => void {
  let drop = () => {}
  const timer = setTimeout(() => {
    drop = takeAnswer(ask(), take)
  }, waitMs)
  return () => {
    clearTimeout(timer)
    drop()
  }
}

/**
 * Shows a state of the core as it is now, and again whenever the core pushes a new one. An answer that comes after a push is
 * older than it and is ignored. Returns a function that stops this.
 */
export function followState<State>(
  ask: () => Promise<State>,
  onPush: (listener: (state: State) => void) => () => void,
  show: (state: State) => void,
): () => void {
  let isAnswerOld = false
  const stopListening = onPush((state) => {
    isAnswerOld = true
    show(state)
  })
  ask().then(
    (state) => isAnswerOld || show(state),
    () => {},
  )
  return () => {
    isAnswerOld = true
    stopListening()
  }
}
