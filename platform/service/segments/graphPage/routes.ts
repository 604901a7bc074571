import { Refusal, Reply } from '../../http/reply'
import { type Routes, open } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { pageFile } from '../assistant/pages'
import code from './page.js?raw'
import style from './page.css?raw'

const page = companyPage('知识图谱', code, style)

/** The client's own code and styles, by which the page draws. */
function file(name: string): Reply {
  const content = pageFile(name)
  if (!content) throw new Refusal(404, '文件不存在', undefined, 404)
  const type = name.endsWith('.css') ? 'text/css' : 'text/javascript'
  return new Reply(200, content, { 'Content-Type': `${type}; charset=utf-8`, 'Cache-Control': 'no-cache' })
}

/** The whole graph around an answer. */
export const graphPages: Routes = {
  ...Object.fromEntries(
    ['front', 'mobile/front'].flatMap(place =>
      ['syctsearch', 'search'].map(kind => [`GET /kg/${place}/${kind}/:id`, page]),
    ),
  ),
  'GET /kg/static/:file': open(({ params }) => file(params.file ?? '')),
}
