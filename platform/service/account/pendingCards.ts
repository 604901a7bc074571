/** Confirmation cards on the members' phones. Nobody holds these phones: a card is confirmed after a while. */
export class PendingCards {
  private readonly timers = new Map<string, NodeJS.Timeout>()

  constructor(private readonly patience = 1500) {}

  ask(id: string, confirm: () => void): void {
    this.cancel(id)
    const answer = () => {
      this.timers.delete(id)
      confirm()
    }
    this.timers.set(id, setTimeout(answer, this.patience).unref())
  }

  cancel(id: string): void {
    clearTimeout(this.timers.get(id))
    this.timers.delete(id)
  }

  stop(): void {
    for (const id of this.timers.keys()) this.cancel(id)
  }
}
