const here = globalThis.location?.origin
const takesOpenStreetMap = import.meta.env.VITE_MAP_TILES === undefined

/**
 * Settings of this installation, read from the environment variables VITE_... when the application is built.
 * An empty value switches the feature off.
 */
export const settings = {
  /** Public addresses of the servers, without a slash at the end. */
  server: import.meta.env.VITE_SERVER || here,
  testServer: import.meta.env.VITE_TEST_SERVER || here,
  developmentServer: import.meta.env.VITE_DEVELOPMENT_SERVER || here,

  /** E-mail address of the support account, which answers users in the chat. */
  supportEmail: import.meta.env.VITE_SUPPORT_EMAIL ?? '',
  /** E-mail address of the account that may make items of the catalogue public. */
  administrator: import.meta.env.VITE_ADMINISTRATOR ?? '',
  /** Id of the form template with which visitors write to a business; by default the template built into the server. */
  contactTemplate: import.meta.env.VITE_CONTACT_TEMPLATE ?? 'contact',
  /** Id of the business whose public page is shown at /about. */
  aboutShowroom: import.meta.env.VITE_ABOUT_SHOWROOM ?? '',
  /** Address of the web analytics script, to which the measurement id (analyticsId) is appended. */
  analyticsScript: import.meta.env.VITE_ANALYTICS_SCRIPT ?? '',
  analyticsId: import.meta.env.VITE_ANALYTICS_ID ?? '',
  /** External captcha: its key, its script and the global variable that the script defines. Without a key, a checkbox replaces it. */
  captchaSiteKey: import.meta.env.VITE_CAPTCHA_SITE_KEY ?? '',
  captchaScript: import.meta.env.VITE_CAPTCHA_SCRIPT ?? '',
  captchaName: import.meta.env.VITE_CAPTCHA_NAME ?? '',

  /** Script of a voice service, and the global class that it defines. Without them, calls only reach other tabs of the same browser. */
  voiceScript: import.meta.env.VITE_VOICE_SCRIPT ?? '',
  voiceName: import.meta.env.VITE_VOICE_NAME ?? '',

  /** Script of the card payment provider, which draws the card field. Without it, a field of our own accepts only test cards. */
  cardScript: import.meta.env.VITE_CARD_SCRIPT ?? '',
  /** Address of the provider's website where a business sees its card payments. */
  cardDashboard: import.meta.env.VITE_CARD_DASHBOARD ?? '',

  /** Script of the service that links bank accounts. Without it, a simple question replaces the sign-in at the bank. */
  bankScript: import.meta.env.VITE_BANK_SCRIPT ?? '',

  /** Pages of the phone apps in their stores. */
  androidStore: import.meta.env.VITE_ANDROID_STORE ?? '',
  iosStore: import.meta.env.VITE_IOS_STORE ?? '',

  /**
   * Address of the map pictures, with a key if the server needs one: https://.../{z}/{x}/{y}.png?key=... OpenStreetMap allows only light
   * use (https://operations.osmfoundation.org/policies/tiles/): with many users, choose another server. Without pictures, maps show a grid.
   */
  mapTiles: import.meta.env.VITE_MAP_TILES ?? 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  /** The copyright notice on maps, and the page that it links to. */
  mapAttribution: import.meta.env.VITE_MAP_ATTRIBUTION ?? (takesOpenStreetMap ? '© OpenStreetMap' : ''),
  mapCopyright: import.meta.env.VITE_MAP_COPYRIGHT ?? (takesOpenStreetMap ? 'https://www.openstreetmap.org/copyright' : ''),
  /** A public map page that searches for the address in its query parameter `q`. */
  mapSearch: import.meta.env.VITE_MAP_SEARCH ?? 'https://www.google.com/maps',
  /** Server that calculates routes by road (OSRM protocol), without a slash at the end. Without it, distances are estimated. */
  routeServer: import.meta.env.VITE_ROUTE_SERVER ?? '',

  /** Id of our Facebook application. If set, Facebook's script is loaded. */
  facebookAppId: import.meta.env.VITE_FACEBOOK_APP_ID ?? '',
  /** Our own pages on Facebook and Twitter. */
  facebookPage: import.meta.env.VITE_FACEBOOK_PAGE ?? '',
  twitterPage: import.meta.env.VITE_TWITTER_PAGE ?? '',

  shareFacebook: import.meta.env.VITE_SHARE_FACEBOOK ?? 'https://www.facebook.com',
  shareTwitter: import.meta.env.VITE_SHARE_TWITTER ?? 'https://twitter.com',
  shareLinkedIn: import.meta.env.VITE_SHARE_LINKEDIN ?? 'https://www.linkedin.com',
  sharePinterest: import.meta.env.VITE_SHARE_PINTEREST ?? 'https://www.pinterest.com',
  shareReddit: import.meta.env.VITE_SHARE_REDDIT ?? 'https://www.reddit.com',
  shareTumblr: import.meta.env.VITE_SHARE_TUMBLR ?? 'https://www.tumblr.com',
}
