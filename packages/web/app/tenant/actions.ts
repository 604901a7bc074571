import type { SpaceRecord } from '#common/records'
import { openMultiVerifyDialog } from '#web/login/verify/openMultiVerifyDialog'
import { switchSpace as switchTo } from './switchSpace'

export const switchSpace = (space: SpaceRecord) => switchTo(space, openMultiVerifyDialog)
