const here = globalThis.location?.origin
const takesOpenStreetMap = import.meta.env.VITE_MAP_TILES === undefined

/**
 * What each house decides for itself when it builds the application, by VITE_... in its environment.
 * An empty value switches off what it serves.
 */
export const settings = {
  /** Servers as others reach them, without a slash at the end. */
  server: import.meta.env.VITE_SERVER || here,
  testServer: import.meta.env.VITE_TEST_SERVER || here,
  developmentServer: import.meta.env.VITE_DEVELOPMENT_SERVER || here,

  /** The account of those who help, who answer in the chat; the server's own pages know it by a cookie. */
  supportEmail: import.meta.env.VITE_SUPPORT_EMAIL ?? '',
  /** The account that may make items of the catalogue public. */
  administrator: import.meta.env.VITE_ADMINISTRATOR ?? '',
  /** The id of the form template that visitors fill in to ask for a professional; the server has one of its own. */
  contactTemplate: import.meta.env.VITE_CONTACT_TEMPLATE ?? 'contact',
  /** The id of the business whose page tells who runs this server. */
  aboutShowroom: import.meta.env.VITE_ABOUT_SHOWROOM ?? '',
  /** The script of the web analytics tag, up to the measurement id of the account that follows it. */
  analyticsScript: import.meta.env.VITE_ANALYTICS_SCRIPT ?? '',
  analyticsId: import.meta.env.VITE_ANALYTICS_ID ?? '',
  /** An outside captcha: its key, its script and the name under which that defines itself. Without a key the page asks by itself. */
  captchaSiteKey: import.meta.env.VITE_CAPTCHA_SITE_KEY ?? '',
  captchaScript: import.meta.env.VITE_CAPTCHA_SCRIPT ?? '',
  captchaName: import.meta.env.VITE_CAPTCHA_NAME ?? '',

  /** The script of a voice service and the name under which that defines its device. Without them calls go from one tab to another. */
  voiceScript: import.meta.env.VITE_VOICE_SCRIPT ?? '',
  voiceName: import.meta.env.VITE_VOICE_NAME ?? '',

  /** The script of the card provider, which draws the card field. Without it one of our own takes test cards. */
  cardScript: import.meta.env.VITE_CARD_SCRIPT ?? '',
  /** Where a business sees what its card account has received. */
  cardDashboard: import.meta.env.VITE_CARD_DASHBOARD ?? '',

  /** The script of the service that links bank accounts, where the server knows it. Without it a question takes the place of its window. */
  bankScript: import.meta.env.VITE_BANK_SCRIPT ?? '',

  /** Pages of the phone apps in their stores. */
  androidStore: import.meta.env.VITE_ANDROID_STORE ?? '',
  iosStore: import.meta.env.VITE_IOS_STORE ?? '',

  /**
   * Where maps get their pictures, with the key that it needs: https://.../{z}/{x}/{y}.png?key=... OpenStreetMap gives its own to those who
   * ask for few (https://operations.osmfoundation.org/policies/tiles/): whoever has many users names another server. Where none come,
   * maps show a plain grid.
   */
  mapTiles: import.meta.env.VITE_MAP_TILES ?? 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  /** What maps say about who made the pictures, and the page that tells more of that. */
  mapAttribution: import.meta.env.VITE_MAP_ATTRIBUTION ?? (takesOpenStreetMap ? '© OpenStreetMap' : ''),
  mapCopyright: import.meta.env.VITE_MAP_COPYRIGHT ?? (takesOpenStreetMap ? 'https://www.openstreetmap.org/copyright' : ''),
  /** A public page that looks up the address in its query `q`. */
  mapSearch: import.meta.env.VITE_MAP_SEARCH ?? 'https://www.google.com/maps',
  /** A server that finds ways by road, by the protocol of OSRM, without a slash at the end. Without one distances are rough. */
  routeServer: import.meta.env.VITE_ROUTE_SERVER ?? '',

  /** Our application at the social network, for its own dialog that shares documents. */
  facebookAppId: import.meta.env.VITE_FACEBOOK_APP_ID ?? '',
  /** Our own pages on the two sites. */
  facebookPage: import.meta.env.VITE_FACEBOOK_PAGE ?? '',
  twitterPage: import.meta.env.VITE_TWITTER_PAGE ?? '',

  shareFacebook: import.meta.env.VITE_SHARE_FACEBOOK ?? 'https://www.facebook.com',
  shareTwitter: import.meta.env.VITE_SHARE_TWITTER ?? 'https://twitter.com',
  shareLinkedIn: import.meta.env.VITE_SHARE_LINKEDIN ?? 'https://www.linkedin.com',
  sharePinterest: import.meta.env.VITE_SHARE_PINTEREST ?? 'https://www.pinterest.com',
  shareReddit: import.meta.env.VITE_SHARE_REDDIT ?? 'https://www.reddit.com',
  shareTumblr: import.meta.env.VITE_SHARE_TUMBLR ?? 'https://www.tumblr.com',
}
