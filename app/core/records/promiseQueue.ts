type Task = () => Promise<unknown> | void

/**
 * Runs writes one after the other, so that they can't overtake each other.
 *   const writes = new PromiseQueue(true)
 *   writes.run(() => lineService.update(line), line.id)
 * With `optimize`, each time a task starts, only the newest waiting task of each group is kept. Tasks must handle their own failures.
 */
export class PromiseQueue {
  private queue: { run: Task, group?: unknown }[] = []
  private promise?: Promise<unknown>

  constructor(private optimize = false) {}

  run(task: Task, group?: unknown) {
    this.queue.push({ run: task, group })
    this.runNext()
  }

  /** Removes the waiting tasks of a group. */
  drop(group: unknown) {
    this.queue = this.queue.filter((entry) => entry.group !== group)
  }

  /** Starts all waiting tasks at once, because the page is being closed. */
  flush() {
    this.leaveNewest()
    for (const { run } of this.queue.splice(0)) run()
  }

  runNext() {
    while (!this.promise && this.queue.length) {
      const running = this.queue.shift()!.run()
      if (running) {
        const next = () => {
          this.promise = undefined
          this.runNext()
        }
        this.promise = running.then(next, next)
      }
      this.leaveNewest()
    }
  }

  /** Keeps the newest task of each group, at the place of the group's first one. */
  private leaveNewest() {
    if (this.optimize) this.queue = [...new Map(this.queue.map((entry) => [entry.group, entry])).values()]
  }
}
