const confettiColours = ['#f24e54', '#f5b500', '#4dc9ff', '#b088f6', '#7bda42'];

const style = `
  .leaf, .bloom, .bit { transform-box: fill-box; transform-origin: center }
  .leaf { transform-origin: left bottom }
  @media (prefers-reduced-motion: no-preference) {
    .stem { stroke-dasharray: 1 2; animation: grow .7s .3s ease-out backwards }
    .leaf, .bloom { animation: open .4s ease-out backwards }
    .plant { transform-origin: 200px 300px; animation: sway 3.2s 1.4s ease-in-out infinite }
    .bit { animation: fall 2.6s ease-in infinite backwards }
  }
  @keyframes grow { from { stroke-dashoffset: 1.1 } }
  @keyframes open { from { transform: scale(0) } }
  @keyframes sway { 25% { transform: rotate(1.5deg) } 75% { transform: rotate(-1.5deg) } }
  @keyframes fall {
    0% { opacity: 0; transform: translateY(-24px) }
    25%, 70% { opacity: 1 }
    100% { opacity: 0; transform: translateY(32px) rotate(160deg) }
  }`;

const repeat = (count: number, draw: (at: number) => string): string =>
  Array.from({ length: count }, (_, at) => draw(at)).join('');

/** A flower that carries a number of completed tasks: the more, the more leaves and petals. It grows, and then sways. */
export function achievementPictureUrl(count: number): string {
  const rank = Math.min(Math.max(Math.round(Math.log2(count / 2.5)), 1), 10);
  const leafCount = 2 + Math.floor(rank * 0.45);
  const petalCount = 6 + rank;
  const leaves = repeat(leafCount, (at) => {
    const y = 288 - (at * 72) / leafCount;
    return `<g transform="translate(200 ${y}) scale(${at % 2 ? -1 : 1} 1)"><path class="leaf" style="animation-delay:${0.5 + at * 0.08}s"
      d="M0 0C4-26 26-38 54-34 50-10 30 2 0 0Z" fill="${at % 4 < 2 ? '#7cc04f' : '#a6dc7e'}"/></g>`;
  });
  const petalColour = confettiColours[rank % 4] ?? '';
  const petals = repeat(petalCount, (at) => {
    const turn = (at * 360) / petalCount;
    return `<ellipse cx="200" cy="66" rx="${Math.round(150 / petalCount) + 5}" ry="30" transform="rotate(${turn} 200 118)"/>`;
  });
  const confetti = repeat(12 + rank, (at) => {
    const x = 200 + (at % 2 ? -1 : 1) * (100 + ((at * at * 29) % 83));
    return `<rect class="bit" style="animation-delay:${1 + ((at * 7) % 13) / 5}s" x="${x}" y="${36 + ((at * 83) % 217)}"
      width="12" height="5" rx="2.5" fill="${confettiColours[at % 5]}"/>`;
  });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 336"><style>${style}</style>${confetti}
    <ellipse cx="200" cy="304" rx="96" ry="12" fill="#e0f6ed"/>
    <g class="plant">${leaves}<path class="stem" pathLength="1" d="M200 302V150" stroke="#007b58" stroke-width="8" stroke-linecap="round"/>
    <g class="bloom" style="animation-delay:.9s"><g fill="${petalColour}" fill-opacity=".8">${petals}</g><circle cx="200" cy="118" r="47" fill="#fff"/>
    <text x="200" y="118" dy=".35em" text-anchor="middle" fill="#112c26" font-family="system-ui, sans-serif" font-weight="700"
      font-size="${count < 1000 ? 38 : 29}">${Math.trunc(count)}</text></g></g></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
