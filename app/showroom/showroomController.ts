import { nextTick, reactive } from 'vue'
import type { PortfolioItem, PortfolioType, Showroom } from '../../model/business'
import { portfolioLists, showroomPath } from '../../model/business'
import { selectIndustries } from '../business/selectIndustries'
import { settingsService } from '../business/settingsService'
import { showroomService } from '../business/showroomService'
import { preferredStoresService, type PreferredStore } from '../controls/maps/preferredStoresService'
import { offeredServiceService, type ServiceType } from '../controls/search/offeredServiceService'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { broadcast, on } from '../core/events'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { serverUrls } from '../core/http/serverUrls'
import { addressParams } from '../core/navigation/addressParams'
import { updateTitle } from '../core/navigation/head'
import { activePage, navigateBack } from '../core/navigation/navigation'
import { router } from '../core/navigation/router'
import { useScreen } from '../core/navigation/screen'
import { question } from '../core/questions'
import { askBeforeLeaving } from '../core/records/leaving'
import { newestOnly } from '../core/records/newestOnly'
import { settings } from '../core/settings'
import { getUserProfile } from '../core/user/profile'
import { isSignedIn, validateLogin } from '../core/user/signedIn'
import '../documents/documentEvents'
import { selectPortfolio } from './selectPortfolio'

type Words = 'about' | 'bio'

/** Controller of the page of a business, which everybody can read and its owner can edit. */
export function showroomController() {
  useScreen({ title: 'SHOWROOM.TITLE', back: () => navigateBack() })
  const isPreview = activePage(['/showroom-preview'])
  const ownId = () => (isSignedIn() ? getUserProfile().businessId : undefined)
  const pageId = () => (activePage(['/about']) ? settings.aboutShowroom : addressParams().showroomId ?? ownId())

  const view = reactive({
    showroom: undefined as Showroom | undefined,
    /** Why loading has failed; the user can try again. */
    failure: '',
    isMissing: false,
    /** The text that the owner is editing, with the id of its business, because the page may show another one meanwhile. */
    written: undefined as { page: Showroom['id'], field: Words, text: string } | undefined,
    /** The entry of this business in the user's favourites. */
    favorite: undefined as PreferredStore | undefined,
  })

  const ask = newestOnly()

  async function load() {
    const id = pageId()
    const isNewest = ask()
    view.failure = ''
    if (!id) {
      Object.assign(view, { showroom: undefined, isMissing: false })
      return
    }
    try {
      const found = await underWait(() => showroomService.getShowroom(Number(id)))
      if (!isNewest()) return
      view.isMissing = !found.id
      view.showroom = found.id ? found : undefined
    } catch (failure) {
      if (!isNewest()) return
      if (view.showroom) showError(failure, { retry: load })
      else view.failure = getMessageFromRes(failure)
      return
    }
    const { name, about } = view.showroom ?? {}
    updateTitle(name, about)
    if (isSignedIn() && isVisitorOf()) loadFavorite()
    const { hash } = router.currentRoute.value
    await nextTick()
    if (hash) document.getElementById(hash.slice(1))?.scrollIntoView()
  }
  load()
  for (const event of ['login-changed', 'refresh', 'business-changed'] as const) on(event, load)
  // The profile names the user's own business, which may be the one to show.
  on('profile-changed', () => { if (!view.showroom) load() })

  const isVisitorOf = () => !!view.showroom && !view.showroom.canEdit && Number(ownId()) !== view.showroom.id
  /** Returns whether the business is in the directory and its page is published. */
  const isListed = () => !!view.showroom?.bannerId && !!view.showroom.published
  const canBeFavorite = () => isSignedIn() && isVisitorOf() && (!!view.favorite || isListed())
  const findFavorite = (stores: PreferredStore[]) => {
    const bannerId = view.showroom?.bannerId
    view.favorite = bannerId ? stores.find((store) => store.bannerId === bannerId) : undefined
  }
  const loadFavorite = () => preferredStoresService.getUserPreferredStores().then(findFavorite, showError)

  function toggleFavorite() {
    const { bannerId } = view.showroom!
    if (!bannerId) return
    validateLogin(() => underWait(async () => {
      if (view.favorite) {
        await preferredStoresService.removeUserPreferredStore(view.favorite.id)
        view.favorite = undefined
      } else findFavorite((await preferredStoresService.addUserPreferredStore({ bannerId })).items)
    }).catch(showError))
  }

  /** Saves only some fields of the business, so that changes by others are kept. */
  const store = (part: Partial<Pick<Showroom, Words | 'published' | 'publishedOnDirectory' | 'logoId'>>) =>
    underWait(() => settingsService.setSettings({ id: view.showroom!.id, ...part })).then(() => { Object.assign(view.showroom!, part) })

  const edit = (field: Words) => { view.written = { page: view.showroom!.id, field, text: view.showroom![field] ?? '' } }
  const saveText = () => store({ [view.written!.field]: view.written!.text }).then(() => { view.written = undefined }, showError)
  askBeforeLeaving(() => !!view.written && view.written.text !== (view.showroom?.[view.written.field] ?? ''))

  async function editPortfolio(type: PortfolioType, item?: PortfolioItem) {
    const stored = await selectPortfolio({ type, item })
    if (stored === undefined) return
    const entries = view.showroom![portfolioLists[type]] ??= []
    if (!item) entries.push(stored!)
    // The page may have been loaded again meanwhile, with new objects.
    else if (stored) Object.assign(entries.find(({ id }) => id === item.id) ?? item, stored)
    else view.showroom![portfolioLists[type]] = entries.filter(({ id }) => id !== item.id)
  }

  const keepServices = (services: ServiceType[]) => { view.showroom!.services = services }
  const editServices = () => selectIndustries({
    selectedServices: view.showroom!.services,
    add: (trade) => offeredServiceService.addService(trade).then(keepServices),
    drop: (trade) => offeredServiceService.dropService(trade).then(keepServices),
  })

  const permalink = () => serverUrls.domainName() + showroomPath(view.showroom!)

  return Object.assign(view, {
    load, toggleFavorite, canBeFavorite, edit, saveText, editPortfolio, editServices,
    canEdit: () => !!view.showroom?.canEdit && !isPreview,
    isWritten: (field: Words) => view.written?.field === field && view.written.page === view.showroom?.id,
    /** Returns whether the address names no business, and no user is signed in whose page could be shown. */
    isNobodys: () => !isSignedIn() && !pageId(),
    lacksBusiness: () => isSignedIn() && !pageId(),
    setPublish: (published: boolean) => store({ published }).catch(showError),
    setPublishOnDirectory: (publishedOnDirectory: boolean) => store({ publishedOnDirectory }).catch(showError),
    logo: {
      url: () => 'upload/logo?convert=1',
      done: ({ id: logoId }: { id: number }) => { store({ logoId }).catch(showError) },
    },
    editBusiness: () => broadcast('show-business-wizard', { step: 'business', leaveAfter: true }),
    share: (portfolio?: PortfolioItem) => broadcast('share-url', {
      permalink: portfolio ? `${permalink()}?portfolioid=${portfolio.id}#portfolio-${portfolio.id}` : permalink(),
    }),
    canContactUs: () => isVisitorOf() && !!view.showroom!.published && !!settings.contactTemplate,
    contactUs: () => question('show-template', {
      templateId: settings.contactTemplate, businessId: view.showroom!.id, hideItems: true, hideAdd: true, hideName: true,
    }),
  })
}
