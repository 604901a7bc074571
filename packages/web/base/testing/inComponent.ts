import { mount } from '@vue/test-utils'

/** What a composable gives the component that uses it. */
export function inComponent<Result>(use: () => Result): Result {
  let result!: Result
  mount({ setup: () => ((result = use()), () => null) })
  return result
}
