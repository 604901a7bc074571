import { call, servicePath } from '../call'
import { isError } from '../serviceError'

/** A widget that the service offers for the desktop. */
export interface WidgetTemplate {
  id: string
  url: string
  enabled?: boolean
}

/** Nothing when the service does not answer. */
export async function getWidgetTemplates(): Promise<WidgetTemplate[]> {
  const found = await call.get<WidgetTemplate[]>(servicePath('widgetTemplates'), {}, { signed: true })
  return isError(found) || !Array.isArray(found) ? [] : found
}
