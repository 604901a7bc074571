import { type CreateViewOptions, type NativeArguments } from '#constant/records'
import { type WebPageInfo } from '#constant/dataSync'
