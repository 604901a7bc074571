import type { AvatarCache, AvatarGroup, AvatarRecord } from '../components/avatar/avatarCache'

/** A picture that needs neither service nor shell. Its address may be lengthened like that of a file. */
async function draw(paint: (pen: OffscreenCanvasRenderingContext2D) => void) {
  const canvas = new OffscreenCanvas(96, 96)
  paint(canvas.getContext('2d')!)
  return `${URL.createObjectURL(await canvas.convertToBlob())}#photo.jpg`
}

const portrait = (color: string) =>
  draw(pen => {
    pen.fillStyle = color
    pen.fillRect(0, 0, 96, 96)
    pen.fillStyle = '#fff'
    pen.arc(48, 38, 18, 0, 7)
    pen.ellipse(48, 96, 36, 30, 0, 0, 7)
    pen.fill()
  })

export const photos = {
  green: await portrait('#8fb3a7'),
  blue: await portrait('#8d9fc4'),
  red: await portrait('#c48d8d'),
  grey: await portrait('#7c86a8'),
  violet: await portrait('#a88fc4'),
}

export const wreath = await draw(pen => {
  pen.strokeStyle = '#b35c00'
  pen.lineWidth = 8
  pen.setLineDash([14, 8])
  pen.arc(48, 48, 44, 0, 2 * Math.PI)
  pen.stroke()
})

const people: Record<string, AvatarRecord> = {
  zhang: { name: '张伟' },
  li: { name: '李思雨' },
  chen: { name: '陈晓明' },
  anna: { name: 'Anna Keller' },
  wang: { name: '王浩', photo: photos.green },
  broken: { name: '赵一帆', photo: 'data:image/png,broken' },
}

function group(name: string, ids: string[], isInnerGroup = false, photo = ''): AvatarGroup {
  return {
    name,
    photo,
    array: ids.map(id => ({ id, roster: people[id] })),
    isInnerGroup: () => isInnerGroup,
  }
}

export const groups: Record<string, AvatarGroup> = {
  five: group('移动端产品研发群', ['zhang', 'li', 'wang', 'anna', 'chen']),
  three: group('季度复盘', ['robot1', 'li', 'chen', 'wang']),
  two: group('羽毛球', ['zhang', 'anna']),
  one: group('新群', ['wang', 'robot1']),
  none: group('空群', []),
  team: group('产品研发部', ['chen', 'li', 'zhang'], true),
  teamPhoto: group('行政部', ['chen', 'li'], true, photos.blue),
}

const accounts = {
  news: { photo: photos.red },
  system: { notifyType: 'system', photo: photos.grey },
  app: { notifyType: 'app', photo: photos.grey },
}

const messages = {
  approved: { notify: { author: { id: 'li' }, photo: 'own', getPhotoUrl: () => photos.violet } },
  reminder: { notify: { getPhotoUrl: () => photos.violet } },
}

const inTable = <Value extends object>(table: Record<string, Value>) => ({
  get: (id: string) => table[id],
  updateCache: ({ id }: { id: string }) => table[id],
})

/** Stands in for the cache of the main window. */
export const sampleCache: AvatarCache = {
  getRosterManager: () => inTable(people),
  getGroupManager: () => ({ get: id => groups[id], getById: async id => groups[id] }),
  getPubAccountManager: () =>
    inTable(
      Object.fromEntries(
        Object.entries(accounts).map(([id, account]) => [
          id,
          { ...account, getPhotoUrl: () => account.photo },
        ]),
      ),
    ),
  getMessageManager: () => inTable(messages),
  getAssistantManager: () =>
    inTable({ files: { name: '文件传输助手' }, pilot: { name: '智能助理', photo: photos.violet } }),
  getDevicerManager: () => inTable({ mobile: { name: 'MOBILE' } }),
}
