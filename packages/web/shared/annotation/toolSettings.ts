import { fieldsOf } from '#common/json'

export const tools = ['rect', 'circle', 'arrow', 'graffiti', 'mosaic', 'text'] as const
export type Tool = (typeof tools)[number]

/** Widths of lines in pixels of the page; texts and mosaic blocks grow with them. */
export const sizes = [2, 4, 6] as const

export interface ToolSetting {
  sizeIndex: number
  colorIndex: number
}
export type ToolSettings = Record<Tool, ToolSetting>

const place = (value: unknown, count: number) =>
  Number.isInteger(value) && (value as number) >= 0 && (value as number) < count ? (value as number) : 0

/** What was kept of an earlier time. Whatever is missing or makes no sense is the smallest size and the first colour. */
export function readToolSettings(kept: unknown, colourCount: number): ToolSettings {
  const settings = tools.map(tool => {
    const { sizeIndex, colorIndex } = fieldsOf(fieldsOf(kept)[tool])
    return [tool, { sizeIndex: place(sizeIndex, sizes.length), colorIndex: place(colorIndex, colourCount) }]
  })
  return Object.fromEntries(settings) as ToolSettings
}
