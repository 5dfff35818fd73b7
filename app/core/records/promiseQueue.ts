type Task = () => Promise<unknown> | void

/**
 * Writes that must not overtake each other: one runs, the others wait.
 *   const writes = new PromiseQueue(true)
 *   writes.run(() => lineService.update(line), line.id)
 * With `optimize`, each start of a task leaves of those behind it only the newest of every group. A task says itself how it ended.
 */
export class PromiseQueue {
  private queue: { run: Task, group?: unknown }[] = []
  private promise?: Promise<unknown>

  constructor(private optimize = false) {}

  run(task: Task, group?: unknown) {
    this.queue.push({ run: task, group })
    this.runNext()
  }

  /** Forgets what still waits of a group. */
  drop(group: unknown) {
    this.queue = this.queue.filter((entry) => entry.group !== group)
  }

  /** Starts all that waits, since the page closes. */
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

  /** A group keeps the place of its first entry. */
  private leaveNewest() {
    if (this.optimize) this.queue = [...new Map(this.queue.map((entry) => [entry.group, entry])).values()]
  }
}
