/** What a route answers when plain JSON with status 200 is not it. */
export class Reply {
  constructor(status, body = "", headers = {}) {
    Object.assign(this, { status, body, headers });
  }
}

export const redirect = (address) => new Reply(302, "", { Location: address });
