/** Where a search for items looks. */
export enum ItemProvider { MyItems = 0, Providers = 1, All = 3, Templates = 4 }

export interface ProviderOptions {
  /** Items of suppliers may be searched. */
  allowProviders?: boolean
  /** Form templates may be searched. */
  allowTemplates?: boolean
}

export const itemProviderFilter = {
  /** The kinds of items that the search names to the server; "!" leaves one out. */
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
