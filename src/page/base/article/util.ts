import { i18n } from '../../../shared/i18n/current';
import { conf } from '../conf';

export interface HelpArticle {
  articleUrl: string;
  thumbUrl: string;
  smallThumbUrl: string;
  /** Translated. */
  caption: string;
  /** The label of the event that tells of a viewing, and the text in place of the thumbnail. */
  tracking: string;
  mixpanel: { event: string; opts?: Readonly<Record<string, unknown>> };
  /** The languages in which it is written; all when not given. */
  locales?: readonly string[];
}

/** Made when asked for, so that captions are in the person's language. */
const articles = {
  organicMindMaps: (): HelpArticle => ({
    articleUrl: `${conf.services.home.url}/jump/web-app/adding-branches-in-organic-mind-maps`,
    thumbUrl: '/images/help/article_thumbnail_organic_mind_map.png',
    smallThumbUrl: '/images/help/article_thumbnail_organic_mind_map_small.png',
    caption: i18n.getSingular('Organic branches'),
    tracking: 'Organic Branches',
    mixpanel: { event: 'video [help organic branches]' },
    locales: ['en'],
  }),
} satisfies Record<string, () => HelpArticle>;

export type ArticleKey = keyof typeof articles;

/** Nothing when it is not written in this language, or when no web site is set on which it could be read. */
export function getArticle(key: ArticleKey): HelpArticle | undefined {
  const article: HelpArticle = articles[key]();
  const isReadable = conf.services.home.url !== '' && (article.locales?.includes(i18n.locale) ?? true);
  return isReadable ? article : undefined;
}

export const getArticleAttribute = <K extends keyof HelpArticle>(
  key: ArticleKey,
  field: K,
): HelpArticle[K] | undefined => getArticle(key)?.[field];

export function getArticleTitle(key: ArticleKey, hasPrefix = false): string | undefined {
  const articleName = getArticle(key)?.caption;
  return articleName && hasPrefix ? i18n.getSingular('Read {{articleName}}', { articleName }) : articleName;
}
