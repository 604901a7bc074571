/** A conversation written down: lines "name: text" in scenes, between two members or in a group. */
export interface Talk {
  pair?: [string, string]
  group?: string
  text: string
}

export interface Line {
  speaker: string
  content: string
  ts: number
}

const minute = 60_000

/** Midnight of the day that lies so many working days back. */
function workingDay(now: number, back: number): number {
  const day = new Date(now)
  day.setHours(0, 0, 0, 0)
  while (back > 0) {
    day.setDate(day.getDate() - 1)
    if (day.getDay() % 6 !== 0) back--
  }
  return day.getTime()
}

/** "3 14:20": three working days ago at that time; "-40": forty minutes ago. */
export function startOf(scene: string, now: number): number {
  const [when = '', time = '00:00'] = scene.split(' ')
  if (when.startsWith('-')) return now + Number(when) * minute
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  return workingDay(now, Number(when)) + (hours * 60 + minutes) * minute
}

/** The lines with their times. People take longer for longer texts. */
export function readTalk(text: string, now: number): Line[] {
  const lines: Line[] = []
  let ts = now
  for (const line of text.trim().split('\n')) {
    if (line.startsWith('# ')) {
      ts = startOf(line.slice(2), now)
      continue
    }
    const [, speaker = '', content = ''] = /^([^:]+): (.*)$/.exec(line) ?? []
    ts = Math.max(ts, lines.at(-1)?.ts ?? 0)
    lines.push({ speaker, content, ts: Math.min(ts, now) })
    ts += 12_000 + content.length * 900 + ((content.length * 7919) % 40_000)
  }
  return lines
}
