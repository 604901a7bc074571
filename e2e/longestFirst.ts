import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** Where each takes twenty seconds and more, the longest first. */
const longest = [
  'main',
  'runtime/sessions',
  'login',
  'runtime/loading',
  'runtime/messages',
  'runtime/life',
  'unsent',
  'workingDay',
  'chat',
  'cloudSync',
  'shell',
  'applications',
  'absence',
  'start',
  'accessibility',
  'assistant',
  'fileUpdater',
  'login-more',
  'library',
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
