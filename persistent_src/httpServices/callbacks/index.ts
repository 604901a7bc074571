export { type WidgetTemplate, getWidgetTemplates } from './widgetTemplates'
