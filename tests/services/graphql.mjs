// The part of GraphQL that a stand-in needs. It answers queries without fragments from an object whose members have the
// names of the fields. A member may be a function that gets the field's arguments. If it throws, the answer has an
// error for that field. A field that does not exist costs the whole answer. `charge` is called with the name of each
// field before it is read, and may throw, too.

const token = /"(?:[^"\\]|\\.)*"|\$?\w+(?:\.\d+)?|-\d+|[^\s,]/g;

function parse(question) {
  const words = question.match(token);
  let at = 0;
  const take = (expected) => {
    const word = words[at++];
    if (expected && word !== expected) throw new Error(`Syntax Error: Expected ${expected}, found ${word}`);
    return word;
  };
  const takeIf = (word) => words[at] === word && Boolean(take());

  function value() {
    if (takeIf("[")) {
      const list = [];
      while (!takeIf("]")) list.push(value());
      return (variables) => list.map((element) => element(variables));
    }
    const word = take();
    if (word.startsWith("$")) return (variables) => variables[word.slice(1)];
    return () => (/^["\d-]/.test(word) ? JSON.parse(word) : word);
  }

  function namedValues() {
    const values = {};
    while (!takeIf(")")) {
      const name = take();
      take(":");
      values[name] = value();
    }
    return values;
  }

  function fields() {
    const list = [];
    while (!takeIf("}")) {
      const alias = take();
      const name = takeIf(":") ? take() : alias;
      const given = takeIf("(") ? namedValues() : {};
      list.push({ alias, name, given, fields: takeIf("{") ? fields() : undefined });
    }
    return list;
  }

  while (take() !== "{");
  return fields();
}

class InvalidQuery extends Error {}

export function answerGraphQl({ query, variables }, world, charge = () => {}) {
  const errors = [];

  function answer(fields, source, path) {
    const result = {};
    for (const { alias, name, given, fields: inner } of fields) {
      const here = [...path, alias];
      try {
        if (!(name in source)) throw new InvalidQuery(`Cannot query field "${name}".`);
        charge(name);
        const wanted = Object.fromEntries(Object.entries(given).map(([key, read]) => [key, read(variables)]));
        const value = typeof source[name] === "function" ? source[name](wanted) : source[name];
        const pick = (object) => (inner && object ? answer(inner, object, here) : object);
        result[alias] = Array.isArray(value) ? value.map(pick) : pick(value);
      } catch (error) {
        if (error instanceof InvalidQuery) throw error;
        errors.push({ message: error.message, path: here });
        result[alias] = null;
      }
    }
    return result;
  }

  try {
    const data = answer(parse(query), world, []);
    return errors.length > 0 ? { errors, data } : { data };
  } catch (error) {
    return { errors: [{ message: error.message }] };
  }
}
