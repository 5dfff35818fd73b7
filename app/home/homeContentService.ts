import type { HomeContent } from '../../model/home'
import { version } from '../../model/version'
import { authPersistence } from '../core/device/authPersistence'
import { http } from '../core/http/http'
import { nativeBridge } from '../core/device/nativeBridge'
import { router } from '../core/navigation/router'
import { language } from '../core/texts/texts'

/** Returns the query that tells the server for whom to compose the home screen. `landing` and `trade` say where a visitor came from. */
function reader() {
  const { landing, trade } = router.currentRoute.value.query
  return {
    ver: version,
    landing: landing ?? authPersistence.getValue('landing'),
    trade: trade ?? authPersistence.getValue('trade'),
    lang: language.value,
    platform: nativeBridge.getPlatform(),
  }
}

/** A line of a template. Values entered by the user (`custom...`) take precedence. */
export interface TemplateLine {
  customName?: string
  name?: string
  customQuantity?: number
  quantity?: number
  customPrice?: number
  price?: number
}

export const homeContentService = {
  getContentHtml: (options: { partial: boolean }) => http.get<HomeContent>('homecontent', { ...reader(), ...options }),
  /** Returns the rows that follow the first `skip` ones. */
  getDashboard: (skip: number) => http.get<HomeContent>('dashboard', { ...reader(), skip }),
  getTemplatePreview: (id: number | string) => http.get<{ items: TemplateLine[] }>(`templatepreview/${id}`),
}
