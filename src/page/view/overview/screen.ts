import type { ContentView } from '../app/contracts';
import type { Place } from '../app/screens';
import { Overview } from './overview';
import { SubHeader } from './sub_header';

export { MainHeaderContent } from './main_header_content';
export { Overview };

export function makeSubHeader(place: Place, screen: ContentView | undefined): SubHeader {
  const subHeader = new SubHeader(place);
  if (screen instanceof Overview) screen.slots = subHeader.slots;
  return subHeader;
}
