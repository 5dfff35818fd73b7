import { broadcast, type Events } from './events'

/** Events whose payload has a callback `answer`, which the listener calls with the result. */
type Questions = { [Name in keyof Events as Events[Name] extends { answer: (...choice: never[]) => void } ? Name : never]: Events[Name] }
type AnswerOf<Name extends keyof Questions> = Questions[Name] extends { answer: (choice?: infer Choice) => void } ? Choice : never

/**
 * Lets a higher feature ask the user for something: const choice = await question('select-client', { clientId })
 * Resolves with undefined if the user cancels. If the event has no listener (see `hasListener`), it never resolves.
 */
export const question = <Name extends keyof Questions>(name: Name, request: Omit<Questions[Name], 'answer'>) =>
  new Promise<AnswerOf<Name> | undefined>((answer) => broadcast(name as never, { ...request, answer } as never))
