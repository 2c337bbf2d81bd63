import type { LevelWidth } from '../../../shared/protocol/fields/paper';
import type { TextProperties } from '../../../shared/protocol/fields/paper_item';
import type { StyleTable } from './tables';

/* Colours are compared as texts, so the case of their digits counts. */
export const branchPalette = [
  '#69AAFF',
  '#7BDA42',
  '#F5B500',
  '#F24E54',
  '#B088F6',
  '#4DC9FF',
  '#FB8E00',
  '#00D0C5',
] as const;
export const alternatePalette = [
  '#69AAFF',
  '#FB8E00',
  '#00D0C5',
  '#F5B500',
  '#7BDA42',
  '#F24E54',
  '#D26AC4',
  '#B088F6',
] as const;
export const strongFills = [
  '#7AB4FF',
  '#99E06F',
  '#FCC018',
  '#FF7177',
  '#BA9AF2',
  '#69D2FF',
  '#FF9F22',
  '#19D7CD',
] as const;
export const pastelFills = [
  '#abdeff',
  '#a9e0a2',
  '#fcfa82',
  '#ffcdc6',
  '#d6cef2',
  '#b2f0ff',
  '#ffdc95',
  '#94d7d6',
] as const;

const textOfSize = (size: number): readonly TextProperties[] => [
  { family: 'OpenSans', size, weight: 'normal', style: 'normal', align: 'center' },
];

/** Text sizes by depth; the last one goes on. */
export const textSizes = (...sizes: number[]): StyleTable<TextProperties> =>
  Object.fromEntries(sizes.map((size, depth) => [depth, textOfSize(size)]));

/** By signed depth, negative on the left of the central idea. */
export const mediumWidths: Readonly<Record<number, LevelWidth | undefined>> = Object.fromEntries(
  Array.from({ length: 10 }, (_, index) => index + 1).flatMap((depth) => [
    [depth, 'MEDIUM'],
    [-depth, 'MEDIUM'],
  ]),
);
