const KEPT = 50

/** Remembers the ids that were added last: enough for the meetings of a run, without growing for ever. */
export class RecentIds extends Set<string> {
  override add(id: string): this {
    this.delete(id)
    super.add(id)
    if (this.size > KEPT) this.delete(this.values().next().value!)
    return this
  }
}
