import { onScopeDispose } from 'vue'
import { attempt } from '#common/attempt'
import { WidgetId } from '#common/constants'
import { askShell, bridge, hearShell, reportUsage } from '#common/shell'
import type { WidgetTemplate } from '#http/callbacks/index'
import { oneAtATime, useTenantStore } from '#web/base'

/** The client's own widget stands beside those that the service offers; all of them know whether they are open. */
async function loadWidgets() {
  const tenant = useTenantStore()
  const [stored, url] = await Promise.all([
    askShell('widget.getConfig'),
    askShell('browser.genURL', 'browser.html', { hash: '/todolist' }),
  ])
  const isEnabled = (id: string) => stored.find(entry => entry.id === id)?.enabled ?? false
  for (const { id } of tenant.widgetTemplates) tenant.setWidgetEnabled({ id, enabled: isEnabled(id) })
  tenant.setWidgetTemplates([{ id: WidgetId.TODO_LIST, url, enabled: isEnabled(WidgetId.TODO_LIST) }])
}

/** While the settings are open: a widget can be closed on the desktop, too. */
export function followWidgets() {
  const tenant = useTenantStore()
  void attempt('读取桌面组件', loadWidgets)
  onScopeDispose(
    hearShell({
      'widget.syncState'(id) {
        tenant.setWidgetEnabled({ id, enabled: false })
        bridge()?.send('widget.syncStateClose')
      },
    }),
  )
}

export const kindOf = ({ id }: Pick<WidgetTemplate, 'id'>) =>
  id === WidgetId.SCHEDULE_DAY ? 'schedule' : 'todo'

/** So long a button rests after each use: the widget's window needs a moment. */
const REST = 500

/** Puts widgets on the desktop and takes them away, one of each kind at a time. */
export function useWidgetToggle() {
  const [toggle, , busyKinds] = oneAtATime(async (widget: WidgetTemplate) => {
    const { id, url, enabled = false } = widget
    reportUsage({ dtxt: `korvane_settings_${enabled ? 'remove' : 'add'}_${kindOf(widget)}` })
    await attempt('切换桌面组件', async () => {
      if (enabled) await askShell('widget.close', { id })
      else await askShell('widget.create', { id, url, enabled })
      useTenantStore().setWidgetEnabled({ id, enabled: !enabled })
    })
    await new Promise(rested => setTimeout(rested, REST))
  }, kindOf)
  return { isBusy: (widget: WidgetTemplate) => busyKinds.has(kindOf(widget)), toggle }
}
