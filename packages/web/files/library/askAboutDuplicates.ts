import { launch } from '#web/base'
import DuplicateOpt from './DuplicateOpt.vue'
import { type Choices, type DuplicateFile, sortedDuplicates } from './duplicates'

let open: { close: () => void } | undefined

/** Asks what becomes of the files whose names are taken. Nothing when the user would rather not upload any. */
export function askAboutDuplicates(files: readonly DuplicateFile[]): Promise<Choices | undefined> {
  open?.close()
  return new Promise(resolve => {
    const dialog = launch<InstanceType<typeof DuplicateOpt>['$props']>(
      DuplicateOpt,
      {
        files: sortedDuplicates(files),
        onComplete(choices: Choices) {
          resolve(choices)
          dialog.close()
        },
      },
      { closed: () => resolve(undefined) },
    )
    open = dialog
  })
}
