const KEPT = 50

/** A set that contains only the last 50 ids that were added, so that it can't grow forever. */
export class RecentIds extends Set<string> {
  override add(id: string): this {
    this.delete(id)
    super.add(id)
    if (this.size > KEPT) this.delete(this.values().next().value!)
    return this
  }
}
