/*
 * Holds the contents of the built-in templates as plain data, in one list for each of three sorts
 * of board: tasks by category, maps by branch, whiteboards by section. The headings are the keys
 * of records and come in the order written here, as JavaScript keeps that order for keys that do
 * not look like whole numbers; a heading such as '2024' would jump to the front. The lists are
 * shared by whoever imports them, and readonly guards them at compile time alone, so a board has
 * to be built from copies.
 */
import type { DefaultView } from '../../shared/protocol/fields/project';
import type { StyleId } from '../../shared/protocol/map_styles';

/** The templates that every account finds. A key is written once into each data folder: a changed template needs a new one. */

interface Template {
  /**
   * Identifies the template independently of its name, so it has to differ from the keys in the
   * other lists too if they are kept together.
   */
  key: string;
  name: string;
  description: string;
}

export interface TaskBoardTemplate extends Template {
  /**
   * Chooses how the board is first shown; the type restricts it to the views that the protocol
   * knows.
   */
  view: DefaultView;
  /** By category: the tasks, each with its checklist behind its name. */
  categories: Record<string, readonly (readonly [name: string, ...checklist: string[]])[]>;
}

export interface MapTemplate extends Template {
  /**
   * Has to be one of the style ids of the protocol, so a misspelt one fails at compile time.
   */
  style: StyleId;
  /** The main branches with those below them. */
  branches: Record<string, readonly string[]>;
}

export interface WhiteboardTemplate extends Template {
  /**
   * The number of sections side by side. It has to suit the number and order of the sections: four
   * in 2 columns make two rows.
   */
  columns: number;
  /** By section: its notes. */
  sections: Record<string, readonly string[]>;
}

/**
 * Each inner array is one task: the first string is its name, the rest its checklist. 'Agree on
 * what "done" means' has three entries to tick off, while the two tasks under Backlog have none.
 * Joining those two arrays into one would still compile, but would turn the second task into a
 * checklist entry of the first.
 */
export const taskBoardTemplates: readonly TaskBoardTemplate[] = [
  {
    key: 'team-workflow',
    name: 'Team Workflow',
    description: 'Move work from left to right, and see at a glance what waits and what is under way.',
    view: 'WORKFLOW',
    categories: {
      Backlog: [['Collect everything that is waiting'], ['Split big tasks until each fits into two days']],
      'Up Next': [['Agree on what "done" means', 'It works', 'Somebody else has looked at it', 'It is written down']],
      'In Progress': [['Keep to two tasks for each person']],
      Review: [['Ask a colleague for a second look']],
      Done: [['Archive finished tasks every Friday']],
    },
  },
  {
    key: 'product-launch',
    name: 'Product Launch',
    description: 'From the first plan to the week after, with the checks that are easy to forget.',
    view: 'CANVAS',
    categories: {
      Plan: [
        ['Say who it is for, in one sentence'],
        ['Set the date and the budget'],
        ['Choose three numbers that will show success'],
      ],
      Prepare: [
        ['Try it with five customers', 'Invite them', 'Watch them use it', 'Mend what they stumbled over'],
        ['Write the announcement', 'Draft', 'Pictures', 'Proofread'],
        ['Brief sales and support'],
      ],
      Launch: [
        ['Go or no go?', 'No blocking faults', 'Support is ready', 'There is a way back'],
        ['Publish and announce'],
      ],
      'Follow Up': [
        ['Answer the first feedback'],
        ['Compare the numbers with the goal'],
        ['Note what to do differently'],
      ],
    },
  },
  {
    key: 'event-planning',
    name: 'Event Planning',
    description: 'Place, program, guests and the day itself, for a workshop as for a party.',
    view: 'WORKFLOW',
    categories: {
      Basics: [
        ['Fix the purpose, date and budget'],
        ['Book the place', 'Enough seats', 'Step-free access', 'Sound and screen'],
      ],
      Program: [['Draft the running order'], ['Confirm speakers and helpers'], ['Order food and drinks']],
      Guests: [['Send the invitations'], ['Ask about diets and access needs'], ['Send a reminder with directions']],
      'On the Day': [['Set up', 'Signs', 'Name tags', 'Test the equipment'], ['Welcome the guests']],
      Afterwards: [['Thank everybody and ask for feedback'], ['Pay the bills']],
    },
  },
];

/**
 * The order of branches matters for the layout: putIdeas sets the first half of the ideas it is
 * given on the right and the rest on the left. With the six of 'project-brief' that means Why,
 * What and Who on the right at heights -220, 0 and 220, and the other three on the left. The texts
 * are plain, since putIdeas escapes them for HTML itself; escaping them here would do it twice.
 */
export const mapTemplates: readonly MapTemplate[] = [
  {
    key: 'project-brief',
    name: 'Project Brief',
    description: 'Answer the six questions of every project before the work begins.',
    style: 'speed',
    branches: {
      Why: ['The problem', 'What success looks like'],
      What: ['In scope', 'Out of scope'],
      Who: ['Team', 'Who decides', 'Who is affected'],
      When: ['Milestones', 'Deadline'],
      'How much': ['Budget', 'Time'],
      Risks: ['What could go wrong', 'What we do then'],
    },
  },
  {
    key: 'swot',
    name: 'SWOT Analysis',
    description: 'Weigh strengths and weaknesses against the opportunities and threats around you.',
    style: 'box',
    branches: {
      Strengths: ['What do we do best?', 'What do only we have?'],
      Weaknesses: ['Where do we lose time?', 'What do we lack?'],
      Opportunities: ['Which trends help us?', 'Whom does nobody serve?'],
      Threats: ['Who is catching up?', 'What do we depend on?'],
    },
  },
  {
    key: 'meeting-notes',
    name: 'Meeting Notes',
    description: 'Prepare the agenda, and leave with decisions and next steps.',
    style: 'line',
    branches: {
      Purpose: ['What must be settled?', 'Who takes part?'],
      Agenda: ['Since last time', 'Main topic', 'Anything else'],
      Decisions: ['What we agreed', 'What stays open'],
      'Next steps': ['Who does what by when?', 'Next meeting'],
    },
  },
];

/**
 * In 'priority-matrix' the order carries meaning. Filled row by row in 2 columns, the upper row
 * has much effect and the lower little, while the left column has little effort and the right
 * much. Swapping two sections or changing the columns would break that. The other two have three
 * sections in 3 columns, which makes a single row.
 */
export const whiteboardTemplates: readonly WhiteboardTemplate[] = [
  {
    key: 'retrospective',
    name: 'Retrospective',
    description: 'Look back together, and choose one or two things to change.',
    columns: 3,
    sections: {
      'Went well': ['What should we keep doing?', 'Whom do you want to thank?'],
      'Was hard': ['What slowed us down?', 'What surprised us?'],
      'Try next': ['One small change, with a name beside it'],
    },
  },
  {
    key: 'priority-matrix',
    name: 'Priority Matrix',
    description: 'Sort ideas by what they bring and what they cost.',
    columns: 2,
    sections: {
      'Quick wins': ['Much effect, little effort: do these first'],
      'Big bets': ['Much effect, much effort: plan these well'],
      'Fill-ins': ['Little effect, little effort: for quiet hours'],
      'Time sinks': ['Little effect, much effort: leave these'],
    },
  },
  {
    key: 'brainstorm',
    name: 'Brainstorm',
    description: 'Ask one question, collect many answers, and vote for the best.',
    columns: 3,
    sections: {
      'The question': ['How might we …?'],
      Ideas: ['One idea on each note', 'Wild ones are welcome', 'Build on those of others'],
      Favorites: ['Move the three with the most votes here'],
    },
  },
];
