import { plain } from '../../model/plain'
import { tradesIn } from '../business/trades'
import { sql } from '../core/database'
import type { Language } from '../core/texts'

const wordsOf = (text: string) => plain(text).split(/\s+/)
/** Tells whether a text contains a word. The word may be a plural: "roofers", "pintores". */
const hasWord = (text: string, word: string) => wordsOf(text).some((one) => [one, `${one}s`, `${one}es`].includes(word))

/** Other words for a trade and its jobs that people search for, by the code of the trade. */
const alsoCalled: Record<string, string> = {
  contractor: 'contractor builder',
  handyman: 'bricoleur manitas',
  painter: 'house bedroom interior exterior bâtiment maison chambre intérieure extérieure casa casas cuarto',
  deck: 'decking',
  land: 'landscaper paysagiste jardinier paisajista jardinero',
  elect: 'rewire rewiring fixture électrique eléctrico eléctrica contacto',
  plumber: 'sink faucet bains fontanero fontanería',
  hvac: 'hvac ac a/c conditioner furnace mini split minisplit chauffagiste frigoriste climatiseur pompe chaleur climatización clima',
  carpenter: 'carpenter charpentier menuisier carpintero',
  concrete: 'cement sidewalk walkway chape bétonneur cimentier hormigón cemento banqueta',
  drywall: 'drywaller taper plasterer plasterboard cloison plaquiste plâtrier placoplâtre jointeur tireur tablaroquero yesero pladur',
  roof: 'roofer couvreur toit techo techador techero techista tejado',
  floor: 'solador',
  mason: 'mason maçon albañil',
  tile: 'tiler setter backsplash carreleur azulejador alicatador',
  fence: 'fencing clôturer clôtureur portail valla vallado reja',
}

/** Words that fit every job and name no trade: "new roof estimate", "poseur de carrelage". */
const besideAnyJob = `a an the of for new repair replace replacement install installer installation remodel renovation cost price
  estimate quote à de du des d'un d'une en la le les un une neuf pose poseur refaire réparation réparer remplacement rénovation prix devis
  soumission el los para nuevo nueva reparación reparar instalador instalación remodelar reforma reformar renovación precio presupuesto cotización`

/**
 * Returns the SQL for a search. `matches`: each word is found in the item or, for templates, names one of its trades. `distance`: how many
 * other trades a template is for, if it doesn't contain the searched text. "painter" finds "Paint a room" before "Drywall a room".
 */
export function searched(text: string, language: Language) {
  const words = wordsOf(text).slice(0, 8).map((word) => {
    const isBeside = hasWord(besideAnyJob, word)
    const trades = tradesIn(language).filter(({ code, name }) => !isBeside && hasWord(`${name} ${alsoCalled[code] ?? ''}`, word))
    return { word, isBeside, trades: trades.map(({ id }) => id) }
  })
  const services = (trades: number[]) => sql`select value ->> 'id' in (select value from json_each(${trades})) as isNamed
    from json_each(data, '$.services')`
  return {
    // A word that names no trade only needs a search in the text, which is faster.
    matches: words.reduce((before, { word, isBeside, trades }) => (!isBeside && !trades.length
      ? sql`${before} and instr(found, ${word})`
      : sql`${before} and (instr(found, ${word})
        or projectId is not null and (${isBeside} or exists (select 1 from (${services(trades)}) where isNamed)))`), sql`1`),
    distance: !words.some(({ trades }) => trades.length) ? sql`null` : sql`case when projectId is not null and instr(found, ${text}) = 0
      then (select count(*) from (${services(words.flatMap(({ trades }) => trades))}) where not isNamed) end`,
  }
}
