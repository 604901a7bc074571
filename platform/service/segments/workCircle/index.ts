/*
 * Serves a company's feed of posts with pictures, likes and comments, and the page that shows it.
 * All posts of a company lie in one record, `posts`, newest first; each change reads the whole
 * list, builds a new one and writes it back through `keep`. Posts hold member ids and file names,
 * which the list route turns into people and addresses.
 */
import { type Post, companyRecord, setCompanyRecord } from '../../company/records'
import { ownTenant, tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { type FormFile, readForm } from '../../http/form'
import { Refusal } from '../../http/reply'
import { type Routes, portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import page from './page.js?raw'
import pictures from './pictures.js?raw'
import style from './page.css?raw'

const hour = 3_600_000
const longest = 2000
const mostPictures = 9

/** author, text, hours ago, who likes it, comments */
const first: [number, string, number, number[], [number, string][]][] = [
  [2005, '新版图标画完了，欢迎大家挑毛病。', 3, [1001, 2001], [[2001, '右上角那个很好认！']]],
  [3003, '客户沙龙的报名已经过半，想来帮忙的同事找我。', 22, [3001], [[1001, '我们组出两个人。']]],
  [4005, '四楼茶水间换了新的咖啡豆，慢慢喝。', 45, [2001, 2002, 2003], []],
]

/**
 * A comment stored without an id gets its place, so the second one gets 1. The spread comes last,
 * so that an id already stored wins.
 */
const withCommentIds = (post: Post): Post => ({
  ...post,
  comments: post.comments.map((comment, at) => ({ id: at, ...comment })),
})

/** Never one that was in use before: somebody may still look at what had it. */
const nextId = (call: Call, list: { id?: number }[]) =>
  Math.max(call.backend.now(), ...list.map(({ id = 0 }) => id + 1))

/** Each company has its own. */
function postsOf(call: Call): Post[] {
  const tenant = tenantOf(call)
  const stored = companyRecord(call.backend.database, tenant, 'posts')
  // An emptied list is still a record, so the opening posts do not come back once all are removed.
  // Other companies start with no posts.
  if (stored || tenant !== ownTenant) return (stored ?? []).map(withCommentIds)
  // Ids run 3, 2, 1 to match the order from newest to oldest.
  const posts = first.map(([author, text, hours, likes, comments], index) => ({
    id: first.length - index,
    author,
    text,
    ts: call.backend.now() - hours * hour,
    likes,
    comments: comments.map(([by, said], at) => ({ id: at, author: by, text: said })),
  }))
  // from the first look on, their times stand still
  keep(call, posts)
  return posts
}

function keep(call: Call, posts: Post[]) {
  setCompanyRecord(call.backend.database, tenantOf(call), 'posts', posts)
  return {}
}

/**
 * A text beyond 2000 characters is cut, not refused; blanks at its ends are taken off before it is
 * counted.
 */
function textIn(given: string, isNeeded = true): string {
  const text = given.trim()
  if (!text && isNeeded) throw new Refusal(400, '请输入内容')
  return text.slice(0, longest)
}

/**
 * Both checks cover the whole form before the first file is stored, so a refusal leaves no
 * pictures behind.
 */
function storePictures(call: Call, files: FormFile[]): string[] {
  if (files.length > mostPictures) throw new Refusal(400, '最多添加 9 张图片')
  if (files.some(({ type }) => !type.startsWith('image/'))) throw new Refusal(400, '只能添加图片')
  return files.map(file => call.backend.files.store({ ...file, thumbnail: null }, String(call.member)))
}

/**
 * Makes a route from a function that returns the changed post. The id is looked up first, so that
 * a change to a removed post is answered with 404 instead of writing the list back unchanged.
 */
const changePost = (change: (call: Call, post: Post) => Post) => (call: Call) => {
  const posts = postsOf(call)
  const wanted = Number(call.text('id'))
  if (!posts.some(({ id }) => id === wanted)) throw new Refusal(404, '该动态已删除')
  return keep(
    call,
    posts.map(post => (post.id === wanted ? change(call, post) : post)),
  )
}

const requests: Routes = {
  'GET /posts/list': call => {
    // An id that yields no person still gives an entry with an empty name and photo, so the post
    // or comment can be shown.
    const person = (id: number) => {
      const { name = '', photo = '' } = call.backend.people.get(id) ?? {}
      return { id, name, photo }
    }
    return {
      me: person(call.member),
      posts: postsOf(call).map(({ id, text, ts, author, likes, comments, pictures = [] }) => ({
        id,
        text,
        ts,
        pictures: pictures.map(file => `/static/files/${file}`),
        author: person(author),
        likes: likes.map(person),
        comments: comments.map(comment => ({ ...comment, author: person(comment.author) })),
      })),
    }
  },
  /** A form: its text, and its pictures in their order. */
  'POST /posts/add': async call => {
    const { fields, files } = await readForm(call.received)
    // Text may be missing only when there are files. This is settled before `storePictures` runs,
    // so a refused text stores nothing.
    const text = textIn(fields.text ?? '', !files.length)
    // Read after the form has arrived: from here to `keep` nothing is awaited, so a post added in
    // the meantime is not overwritten.
    const posts = postsOf(call)
    const post = {
      id: nextId(call, posts),
      author: call.member,
      text,
      pictures: storePictures(call, files),
      ts: call.backend.now(),
      likes: [],
      comments: [],
    }
    return keep(call, [post, ...posts])
  },
  'POST /posts/like': changePost((call, post) => ({
    ...post,
    likes: [
      ...post.likes.filter(id => id !== call.member),
      ...(call.text('isLiked') === 'false' ? [] : [call.member]),
    ],
  })),
  'POST /posts/comment': changePost((call, post) => ({
    ...post,
    comments: [
      ...post.comments,
      { id: nextId(call, post.comments), author: call.member, text: textIn(call.text('text')) },
    ],
  })),
  'POST /posts/removeComment': changePost((call, post) => ({
    ...post,
    comments: post.comments.filter(
      ({ id, author }) => id !== Number(call.text('comment')) || author !== call.member,
    ),
  })),
  'POST /posts/remove': call => {
    // A post of somebody else does not match, so the list is kept as it was and the reply is the
    // same as for a removal.
    const isOwn = ({ id, author }: Post) => id === Number(call.text('id')) && author === call.member
    return keep(
      call,
      postsOf(call).filter(post => !isOwn(post)),
    )
  },
}

/**
 * `pictures` goes before `page`, which calls the `picturesField` and `pictureGrid` that it puts on
 * `globalThis`.
 */
export const workCircle = portal('/sorrel-ec-feed', requests, {
  'GET /zul-wh/webWorkCircle/index.html': companyPage('工作圈', pictures + page, style),
})
