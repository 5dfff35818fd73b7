import { broadcast, type Events } from './events'

/** The events that ask a room above for something: their payload takes the answer. */
type Questions = { [Name in keyof Events as Events[Name] extends { answer: (...choice: never[]) => void } ? Name : never]: Events[Name] }
type AnswerOf<Name extends keyof Questions> = Questions[Name] extends { answer: (choice?: infer Choice) => void } ? Choice : never

/**
 * Asks what only a room above can answer: const choice = await question('select-client', { clientId })
 * Nothing when the user puts it away. `hasListener` tells whether anybody would answer.
 */
export const question = <Name extends keyof Questions>(name: Name, request: Omit<Questions[Name], 'answer'>) =>
  new Promise<AnswerOf<Name> | undefined>((answer) => broadcast(name as never, { ...request, answer } as never))
