/** Tests that need the display, the message bus and the programs of a Linux desktop. Elsewhere they are left out. */
const onLinux = process.platform === 'linux'

export const leftOut = onLinux
  ? []
  : [
      'platform/runtime/desktop/desktop.test.ts',
      'platform/runtime/desktop/linux/**',
      'app/main/update/packageUpdater.test.ts',
    ]
/** By their place in `e2e`. */
export const leftOutStories = onLinux ? [] : ['runtime/**', 'capture.story.ts', 'workingDay.story.ts']
