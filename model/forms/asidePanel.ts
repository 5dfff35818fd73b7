/** Content of the panel beside a template or a backlog. */
export enum AsidePanel { AsideAdd = 0, AsideRecommendations = 1, AsideProjectRecommendations = 2 }
