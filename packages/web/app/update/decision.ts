/*
 * Decides, without touching any state, what becomes of a downloaded release. In an ordinary check
 * only sameness counts; before an installation only a newer release displaces the one that is
 * ready.
 */
import { type Release, isNewerRelease } from '#constant/releaseVersion'
import { isSameCanary } from '#web/base/store/updater'
import type { ReleaseCheck } from '#http/updater'

export const CachedUpdate = {
  KeepReady: 'keep-ready',
  ContinueCheck: 'continue-check',
  Install: 'install',
  Redownload: 'redownload',
} as const
export type CachedUpdateDecision = (typeof CachedUpdate)[keyof typeof CachedUpdate]

/** What becomes of the release that lies ready, now that the service has said which one is the newest. */
export function cachedUpdateDecision({
  downloadedCanary,
  latestCanary,
  checkFailed = false,
  forInstall = false,
}: {
  downloadedCanary: Release
  latestCanary: ReleaseCheck | null
  checkFailed?: boolean
  forInstall?: boolean
}): CachedUpdateDecision {
  if (!forInstall) {
    const isSame = latestCanary !== null && isSameCanary(downloadedCanary, latestCanary)
    return isSame ? CachedUpdate.KeepReady : CachedUpdate.ContinueCheck
  }
  // A failed check must not hold up the installation. A null answer ends here too, so the
  // comparison below has a release on both sides.
  if (checkFailed || latestCanary?.update !== true) return CachedUpdate.Install
  return isNewerRelease(downloadedCanary, latestCanary) ? CachedUpdate.Redownload : CachedUpdate.Install
}
