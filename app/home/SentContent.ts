import { h, type FunctionalComponent } from 'vue'
import StoreBadges from '../controls/display/StoreBadges.vue'
import { lazy } from '../core/lazy'
import { drawMarkup } from '../core/texts/markup'
import CreateAccountButton from './CreateAccountButton.vue'
import DashboardView from './DashboardView.vue'
import { home } from './homeContent'
import SignInButton from './SignInButton.vue'

/** Components that the server can use in the home screen's content, by the names of their tags. */
const elements = {
  'dashboard-view-wrapper-directive': () => h(DashboardView, { model: home }),
  'sign-in-button': SignInButton,
  'create-account-button': CreateAccountButton,
  'store-badges': StoreBadges,
  'welcome-carousel': lazy(() => import('./WelcomeCarousel.vue')),
}

/** Home content that the server composed. */
export const SentContent: FunctionalComponent<{ html: string }> = ({ html }) => drawMarkup(html, elements)
SentContent.props = ['html']
