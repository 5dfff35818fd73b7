/** Where to search for items. */
export enum ItemProvider { MyItems = 0, Providers = 1, All = 3, Templates = 4 }

export interface ProviderOptions {
  /** Items of suppliers may be searched. */
  allowProviders?: boolean
  /** Form templates may be searched. */
  allowTemplates?: boolean
}

export const itemProviderFilter = {
  /** Returns the kinds of items to search, as the server reads them; "!" excludes a kind. */
  build(provider: ItemProvider | string, { allowProviders, allowTemplates }: ProviderOptions) {
    switch (Number(provider)) {
      case ItemProvider.All: return `private,team,public${allowProviders ? '' : ',!item'}${allowTemplates ? '' : ',!template'}`
      case ItemProvider.MyItems: return 'private,team,!public'
      case ItemProvider.Providers: return 'public,!private,!team,!template'
      case ItemProvider.Templates: return 'template,!item'
      default: return ''
    }
  },
}
