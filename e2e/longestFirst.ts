import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** More than half a minute each, the longest first. */
const longest = [
  'runtime/pages',
  'chat',
  'workingDay',
  'main',
  'accessibility',
  'login',
  'assistant',
  'runtime/life',
  'runtime/sessions',
  'absence',
  'unsent',
  'cloudSync',
  'browser',
  'capture',
  'shell',
  'applications',
  'kit',
]

/** One of these that began last would run on while nothing is left for the others to do. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const rankOf = ({ moduleId }: TestSpecification) => {
      const rank = longest.findIndex(name => moduleId.endsWith(`/${name}.story.ts`))
      return rank < 0 ? longest.length : rank
    }
    return files.toSorted((one, other) => rankOf(one) - rankOf(other))
  }
}
