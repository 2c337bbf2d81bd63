import { describe, expect, test, vi } from 'vitest';
import { GroupStyles } from '../../shared/protocol/fields/group';
import { Emitter } from '../base/halvoran/emitter';
import type { EntityStore } from '../collection/entities';
import { ColorManager } from './color_manager';
import { Group } from './group';
import { PillTask } from './pill_task';
import { TaskStyle } from './task';
import { getThemeFromProjectId, onThemeChange, palettes } from './theme/themes';

describe('themes', () => {
  test('come from the board, else from the account, and only on boards', () => {
    const settings: Record<string, unknown> = {
      own: { theme: 'NEON' },
      cleared: { theme: null },
      odd: { theme: 'OLD' },
    };
    // The account always answers `CLASSIC`, so any other result must come from the board or from
    // the fallback.
    const user = { getProjectSettings2: (id: string) => settings[id], get: () => 'CLASSIC' };
    const entityManager = { user } as unknown as EntityStore;
    const palette = (projectId: string | null) => getThemeFromProjectId({ entityManager, projectId });
    expect(palette('own')).toBe(palettes.NEON);
    // A theme set to null counts like a board without settings: both fall back to the account.
    expect([palette('cleared'), palette('other')]).toEqual([palettes.CLASSIC, palettes.CLASSIC]);
    // Without a board the account is not asked, and an unknown name on a board gives the default
    // instead of the account's theme.
    expect([palette(null), palette('odd')]).toEqual([palettes.DEFAULT, palettes.DEFAULT]);
  });

  test('speak only when the board gets another one', () => {
    const projectSettings2: Record<string, object> = {};
    const account = new Emitter<{ 'change:theme': []; 'change:projectSettings2': [] }>();
    const user = Object.assign(account, { getProjectSettings2: (id: string) => projectSettings2[id], get: () => null });
    const told = vi.fn();
    const end = onThemeChange({ entityManager: { user } as unknown as EntityStore, projectId: 'board' }, told);
    const store = (id: string, settings: object): void => {
      projectSettings2[id] = settings;
      account.trigger('change:projectSettings2');
    };
    // Four changes, one call: the first sets no theme, the second concerns another board, the
    // third is told, and the last comes after `end`.
    store('board', { orderTasksBy: 'date' });
    store('other', { theme: 'NEON' });
    store('board', { theme: 'VEY' });
    end();
    store('board', { theme: 'NEON' });
    expect(told.mock.calls).toEqual([['VEY']]);
  });

  test('have colours to which an opacity can be appended, in every style', () => {
    // Flattens palettes, styles and kinds of element down to single values. `none` and inset
    // shadows are no plain colours and are left out.
    const colours = Object.values(palettes)
      .flatMap(({ groups }) => Object.values(groups))
      .flatMap((entry) => Object.values(entry))
      .flatMap((set): string[] => Object.values(set))
      .filter((value) => value !== 'none' && !value.startsWith('inset '));
    // Exactly six digits are needed, so that two more for the opacity can follow: `#cb163c` with
    // `80` is half transparent.
    expect(colours.filter((colour) => !/^#[\da-f]{6}$/i.test(colour))).toEqual([]);
  });

  test('reckon the tones of the look', () => {
    const { group, pillTask, task } = palettes.DEFAULT.groups.STYLE_3;
    expect([group.innerFill, group.outerFill, pillTask.progressBar]).toEqual(['#ffebea', '#ffd1d1', '#cb163c']);
    expect([task.stroke, palettes.NEON.groups.STYLE_5.task.fill]).toEqual(['#e63a51', '#0d1907']);
  });

  test('differ in Vey by two tints only', () => {
    const [vey, plain] = [palettes.VEY.groups.STYLE_5, palettes.DEFAULT.groups.STYLE_5];
    // Spreading the plain style shows that everything not named here is equal. Two tints serve
    // four places; the grey text and the missing footer shadow come on top.
    expect(vey).toEqual({
      ...plain,
      group: { ...plain.group, innerFill: '#e9f8e0' },
      task: { ...plain.task, fill: '#f6fcf2', text: '#8C8C8C' },
      pillTask: { ...plain.pillTask, fill: '#f6fcf2', footerShadow: 'none' },
      ganttTask: { ...plain.ganttTask, rowTaskBackgroundColor: '#e9f8e0' },
    });
    expect(TaskStyle.createStyle(undefined, palettes.VEY).getFillColor()).toBe('#f1f7ff');
  });
});

test('what has no category looks like the tenth style', () => {
  const blue = palettes.DEFAULT.groups.STYLE_10;
  // `toBe` asks for the very same record, so the workspace must share it with `STYLE_10` and not
  // hold a copy.
  expect(PillTask.createStyle(null, palettes.DEFAULT).colors).toBe(blue.pillTask);
  expect(Group.createStyle(undefined, palettes.DEFAULT).colors).toBe(blue.group);
  expect(PillTask.createStyle('STYLE_1', palettes.NEON).defaults).toEqual({ innerShadowRadius: 5 });
});

describe('the next free colour', () => {
  const colors = Object.keys(GroupStyles);

  // Case is ignored when styles are marked as used. With all twelve used the list starts over, so
  // one more use of `STYLE_1` leads to `STYLE_2`. With only the ignored `STYLE_12` left it starts
  // over too, which gives `STYLE_1`.
  test.each([
    [['STYLE_1', 'style_2'], '', 'STYLE_3'],
    [colors, '', 'STYLE_1'],
    [[...colors, 'STYLE_1'], '', 'STYLE_2'],
    [colors.slice(0, 11), 'STYLE_12', 'STYLE_1'],
    [[], 'STYLE_1', 'STYLE_2'],
  ])('with %j used and "%s" ignored is %s', (used, ignored, next) => {
    expect(new ColorManager({ colors, used }).getNextColor(ignored)).toBe(next);
  });

  test('stays until it is taken', () => {
    const manager = new ColorManager({ colors });
    // The third call still returns `STYLE_1` but takes it, so only the fourth moves on.
    const answers = [false, false, true, false].map((isTaken) => manager.getNextColor('', isTaken));
    expect(answers).toEqual(['STYLE_1', 'STYLE_1', 'STYLE_1', 'STYLE_2']);
  });
});
