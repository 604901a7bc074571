import type { LightAppHost } from '#common/hostedPages'
import { type Fields, fieldsOf, textOf } from '#common/json'
import type { Answer } from './baseCommands'

/** What a light app may ask of the client, by name. Its module is loaded with the first question. */
export type AppOperations = Record<string, (data: Fields, host: LightAppHost) => unknown>

const modules: Record<string, () => Promise<{ operations: AppOperations }>> = {
  'secretary-app': () => import('./secretary/operations'),
  'jira-app': () => import('./trackerOperations'),
}

/** Errors do not cross; their text does. Some failures say more in a record. */
function reasonOf(failure: unknown): string {
  if (failure instanceof Error) return failure.message
  return textOf(failure) || textOf(fieldsOf(failure).message)
}

async function load(app: string) {
  if (!Object.hasOwn(modules, app)) throw new Error(`Cannot find module '${app}'`)
  return (await modules[app]!()).operations
}

/** Each app has operations of its own: `data` names app and operation. */
export async function runAppCommand(data: Fields, host: LightAppHost): Promise<Answer> {
  const [app, eventType] = [textOf(data.app), textOf(data.eventType)]
  let operations: AppOperations
  try {
    operations = await load(app)
  } catch (error) {
    return { error: `Load ${app} failed: ${reasonOf(error)}` }
  }
  if (!Object.hasOwn(operations, eventType)) {
    return { error: `No such function: ${eventType} in App:${app}` }
  }
  try {
    return { result: await operations[eventType]!(data, host) }
  } catch (error) {
    return { error: `Error in ${app}: ${reasonOf(error)}` }
  }
}
