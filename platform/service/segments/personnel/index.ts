/*
 * Serves the page on which a member reads his own record, in the company that the request is
 * about, and changes his email address.
 */
import { memberIn } from '../../company/posts'
import { tenantOf } from '../../company/tenantOf'
import { Refusal } from '../../http/reply'
import { portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { informationOf } from '../nameCards'
import page from './page.js?raw'

/** Where members see and change what the company knows of them. */
export const personnel = portal('/rzk-node/platform', {
  'GET /personalinfonew': companyPage('我的信息', page),
  'GET /details': call => {
    const member = memberIn(tenantOf(call), call.backend.people.get(call.member)!)
    const { name, photo, email } = member
    // Entries without a title, such as the part-time posts, are left out. An object is reduced to
    // its name and a count of 3 becomes the text 3.
    const facts = informationOf(call, member).flatMap(({ title, value }) =>
      title ? [[title, typeof value === 'object' ? value.name : String(value)]] : [],
    )
    return { name, photo, email, facts }
  },
  'POST /details': call => {
    const { people } = call.backend
    const email = call.text('email').trim()
    if (!/^[^\s@]+@[^\s@]+$/.test(email)) throw new Refusal(400, '请输入正确的邮箱')
    // it is also a name to sign in with
    const holder = people.named(email)
    // Saving one's own present address again is allowed, hence the comparison of ids.
    if (holder && holder.id !== call.member) throw new Refusal(409, '该邮箱已被使用')
    people.change(people.get(call.member)!, { email })
    return {}
  },
})
