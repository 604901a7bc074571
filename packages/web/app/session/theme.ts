import { debounceCall } from '#common/calls'
import { newestRequest } from '#common/newestRequest'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { getWebTheme } from '#http/callbacks/index'
import { applyPortalTheme, countThemes } from '#web/base'
import { drawWatermark } from '../tenant/watermark'
import { attempt } from '#common/attempt'

const themes = newestRequest(() => `${vuexBridge.getTenantId()} ${countThemes()}`)

/** Shows the tenant's theme. When the service does not answer, the page stays as it is. */
export async function requestStyleConfig(): Promise<void> {
  const isWanted = themes.begin()
  const theme = await getWebTheme({ token: vuexBridge.getLogonUser()?.token })
  if (isWanted() && !isError(theme)) applyPortalTheme(theme)
}

const debounceGetTheme = debounceCall(() => void attempt('请求租户主题', requestStyleConfig), 3000, true)

/** Brings up to date what the tenant may have changed meanwhile: its theme and its watermark. */
export function updateGlobalData() {
  debounceGetTheme()
  void attempt('绘制水印', drawWatermark)
}
