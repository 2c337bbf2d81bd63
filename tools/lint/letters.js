// Holds that the letter of a shortcut is asked of `letterOf`: keyboards for other alphabets write others. Run by oxlint as the rule
// `letters/of-keys`.

/** @type {import('./templates.js').Rule} */
const rule = {
  meta: { messages: { letter: 'Ask letterOf(event): keyboards for other alphabets write other letters.' } },
  create(context) {
    const check = (/** @type {{ range: [number, number] }} */ node) => {
      const text = context.sourceCode.getText(node);
      const comparesLetter = /^(?:\w+\.)?key(?: [!=]== '[a-z]'|\.to(?:Low|Upp)erCase)$/i.test(text);
      if (comparesLetter) context.report({ node, messageId: 'letter' });
    };
    return { BinaryExpression: check, MemberExpression: check };
  },
};

export default { meta: { name: 'letters' }, rules: { 'of-keys': rule } };
