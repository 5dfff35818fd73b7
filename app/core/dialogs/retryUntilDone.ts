import { showError } from './errors'

/** Repeats the work until it succeeds: each failure is shown with "Retry". Rejects when the user gives up. */
export const retryUntilDone = <T>(work: () => Promise<T>): Promise<T> => work().catch((failure) => new Promise((done, giveUp) => {
  showError(failure, { retry: () => done(retryUntilDone(work)), giveUp: () => giveUp(failure) })
}))
