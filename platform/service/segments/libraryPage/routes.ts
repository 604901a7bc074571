import base from '../../../../packages/web/base/theme/base.css?raw'
import variables from '../../../../packages/web/base/theme/variables.css?raw'
import { type Call } from '../../http/call'
import { Reply } from '../../http/reply'
import { type Routes, open } from '../../http/routes'
import { entryFor } from '../library/place'
import page from './page.css?raw'
import code from './page.js?raw'

const document = () => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>文库</title>
<style>${variables}${base}${page}</style>
<body>
<p class="empty">加载中...</p>
<script>${code}</script>
</html>
`

/** The member's own library, and those of his groups that have one. */
function libraries(call: Call) {
  const { messenger, people } = call.backend
  const spaces = people.spacesOf(call.member)
  const groups = messenger.groups.of(String(call.member)).filter(({ space }) => space !== null)
  return [
    { title: '我的文件', groupId: '0', dataFrom: 1, tenant: spaces[0]?.tenant },
    ...groups.map(({ gid, name, space }) => ({
      title: name,
      groupId: String(gid),
      dataFrom: 2,
      tenant: spaces.find(({ id }) => id === space)?.tenant,
    })),
  ]
}

/** The web application of the document library. */
export const pageRoutes: Routes = {
  'GET /zul-wh/file/index.html': open(
    () =>
      new Reply(200, document(), {
        'Content-Type': 'text/html; charset=utf-8',
        'Cache-Control': 'no-cache',
      }),
  ),
  'GET /zul-wh/file/libraries': libraries,
  /** From the library down to a folder. */
  'GET /zul-wh/file/folders': call => {
    const folder = entryFor(call, call.text('fid'))
    const library = libraries(call).find(({ groupId }) => groupId === folder.library) ?? libraries(call)[0]
    const { entries } = call.backend.library
    return [library, ...entries.above(folder).toReversed(), folder]
  },
}
