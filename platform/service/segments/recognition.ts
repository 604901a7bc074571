import { execFile } from 'node:child_process'
import { fieldsOf } from '#common/json'
import { type Routes, bare } from '../http/routes'
import { translatorFor } from '../pages/language'
import { graphRoutes } from './assistant/graph'
import { summaryRoutes } from './assistant/summary'

/** What this computer's own program reads in a picture; nothing where there is none. */
const read = (picture: Buffer): Promise<string | undefined> =>
  new Promise(resolve => {
    const options = ['stdin', 'stdout', '-l', 'chi_sim+eng']
    const program = execFile('tesseract', options, { timeout: 30_000 }, (error, text) =>
      resolve(error ? undefined : text),
    )
    program.stdin?.on('error', () => {})
    program.stdin?.end(picture)
  })

/** Chinese comes with a blank after each character. */
const linesOf = (text: string) =>
  text
    .split('\n')
    .map(line => line.replace(/(?<=[^\x20-\xff]) (?=[^\x20-\xff])/g, '').trim())
    .filter(Boolean)

const routes: Routes = {
  'POST /report/api/general/transpond': async call => {
    const { data } = fieldsOf(call.fields.body)
    const [picture] = Array.isArray(data) ? data : []
    const text = await read(Buffer.from(String(picture ?? ''), 'base64'))
    if (text !== undefined) return { data: [linesOf(text).map(transcription => ({ transcription }))] }
    const message = translatorFor(call)('这台电脑上没有识别文字的程序（tesseract-ocr-chi-sim）')
    return { data: null, extrainfo: { status: '420', message } }
  },
}

export const recognition = bare('/ombra-aip-service', routes, summaryRoutes, graphRoutes)
