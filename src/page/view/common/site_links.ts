import { html, type TemplateResult } from 'lit-html';
import { conf } from '../../base/conf';

/** A page of the product's web site. Where none is set, the service has to answer. */
export function siteAddress(path: string): string {
  const { home, webapp } = conf.services;
  return (home.url || webapp.url) + path;
}

/** Opens in the system's browser. */
export const siteLink = (text: string, path: string): TemplateResult =>
  html`<a href=${siteAddress(path)} target="_blank" rel="noopener">${text}</a>`;
