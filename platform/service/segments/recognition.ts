import { fieldsOf } from '#common/json'
import { type Routes, bare } from '../http/routes'
import { graphRoutes } from './assistant/graph'
import { summaryRoutes } from './assistant/summary'

const lines = [
  '周五羽毛球记分表',
  '张三 21 : 18 李四',
  '冯晓晨 21 : 9 蒋俊杰',
  '下周五 19:30 <老地方>，自带球拍 & 水',
]

/** A picture of so few characters is an icon. */
const fewest = 4000

const routes: Routes = {
  /** Reads the text in a picture; every larger one holds the same. */
  'POST /report/api/general/transpond': call => {
    const { data } = fieldsOf(call.fields.body)
    const [picture] = Array.isArray(data) ? data : []
    const found = String(picture ?? '').length > fewest ? lines : []
    return { data: [found.map(transcription => ({ transcription }))] }
  },
}

export const recognition = bare('/ombra-aip-service', routes, summaryRoutes, graphRoutes)
