import { call } from './call'
import type { TenantScope } from './requestParts'

export interface RecognisedText {
  /** The lines that were found, under the first entry. */
  data?: { transcription: string }[][]
  /** Why nothing was recognised. */
  extrainfo?: { status?: number | string; message?: string }
}

export const pictureOCR = {
  extractPictureText: ({
    service_type,
    data,
    tenantId,
  }: TenantScope & { service_type: string | number; data: unknown }) =>
    call.post<RecognisedText>(
      '/ombra-aip-service/report/api/general/transpond',
      {
        domain: 'OA',
        saasCode: 'commonIdentify',
        rawType: 'json',
        bodyType: 'x-www-form-urlencoded',
        httpMethod: 'post',
        body: { service_type, data },
      },
      { tenantId },
    ),
}
