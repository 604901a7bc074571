/*
 * Takes the files that clients upload for diagnosis and notes the source, name and size of each in
 * `uploadedLogs`; the content itself is not kept there.
 */
import { readForm } from '../http/form'
import { Reply } from '../http/reply'
import { open, portal } from '../http/routes'

/** Logs and databases that clients send for diagnosis. */
export const logs = portal('/sorrel-ec-logger/log', {
  'POST /upload': open(async ({ backend, received }) => {
    const { fields, files } = await readForm(received)
    for (const { name, data } of files) {
      backend.uploadedLogs.push({ source: fields.source ?? '', name, size: data.length })
    }
    return new Reply(200, 'ok', { 'Content-Type': 'text/plain' })
  }),
})
