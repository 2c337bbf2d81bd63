import { i18n } from '../../../../shared/i18n/current';
import type { StyleId } from '../../../../shared/protocol/map_styles';
import type { Paper } from '../../../model/paper';
import type { MenuItem } from '../../../kit/menu';
import type { PaperView } from '../paper';

/** The four faces of a map. */
export type MapFace = 'speed' | 'organic' | 'radial' | 'capture';

export interface StyleEntry {
  buttonId: string;
  styleId: StyleId;
  face: MapFace;
  label: string;
}

export function styleEntries(): StyleEntry[] {
  const rows: [name: string, StyleId, MapFace, label: string][] = [
    ['box', 'speed', 'speed', i18n.getSingular('Box Map (Default)')],
    ['direction', 'direction', 'speed', i18n.getSingular('Direction Map')],
    ['line', 'line', 'speed', i18n.getSingular('Line Map')],
    ['descending-colour', 'descendingColour', 'speed', i18n.getSingular('Gradient Map')],
    ['organic', 'organic', 'organic', i18n.getSingular('Organic')],
    ['radial', 'radial', 'radial', i18n.getSingular('Radial')],
    ['capture', 'capture', 'capture', i18n.getSingular('Capture')],
  ];
  return rows.map(([name, styleId, face, label]) => ({ buttonId: `${name}-style-button`, styleId, face, label }));
}

export function faceOf(map: Paper): MapFace {
  if (map.isOrganicTheme()) return 'organic';
  return map.isRadialTheme() ? 'radial' : map.isCaptureTheme() ? 'capture' : 'speed';
}

/** The first entry of each face. */
export const faceEntries = (): StyleEntry[] =>
  styleEntries()
    .filter(({ face, styleId }) => face !== 'speed' || styleId === 'speed')
    .map((entry) => (entry.face === 'speed' ? { ...entry, label: i18n.getSingular('Mind Map') } : entry));

export const faceIcons: Readonly<Record<MapFace, string>> = {
  speed: 'mind-map',
  organic: 'organic',
  radial: 'radial',
  capture: 'capture',
};

/** A style without an entry of its own counts as the first of its face. */
export function activeStyleId(map: Paper): StyleId | undefined {
  const entries = styleEntries();
  const own = entries.find(({ styleId }) => styleId === map.getThemeId());
  return (own ?? entries.find(({ face }) => face === faceOf(map)))?.styleId;
}

/** Whether the map can be switched to it, and why not where nothing else says so. */
export function choiceOf(map: PaperView, { face }: StyleEntry): Pick<MenuItem, 'isDisabled' | 'title'> {
  // Only trees have this mode: any other face ends it for everybody.
  if (face === 'speed' || !map.model.get('captureMode') || map.may('update/captureMode'))
    return { isDisabled: !map.may('paperItem/update') };
  return { isDisabled: true, title: i18n.getSingular('Only admins can choose this in Brainstorm Solo mode') };
}
