import { rebuild, statements } from './migration'

export const annotationMigrations = [
  // All calendar annotations are deleted here. The next sync fetches them again.
  statements(1579288610803, 'AnnotationResync', 'DELETE FROM Annotation'),
  statements(
    1620934982001,
    'AddAnnotationTypeTable',
    'CREATE TABLE AnnotationType (id INTEGER NOT NULL, name VARCHAR, updated BIGINT, PRIMARY KEY (id))',
  ),
  statements(
    1621268160543,
    'AddAnnotationTypeAttributeTable',
    `CREATE TABLE AnnotationTypeAttribute (id INTEGER NOT NULL, annotationTypeId INTEGER, category INTEGER, value VARCHAR, display VARCHAR,
       updated BIGINT, PRIMARY KEY (id))`,
  ),
  // Until the next sync has fetched them again, all calendar annotations are shown as notes in the first colour.
  statements(
    1621277075712,
    'Annotation_Add_Type_And_Color_Id',
    ...rebuild(
      'Annotation',
      `id VARCHAR NOT NULL, created BIGINT, updated BIGINT NOT NULL, date BIGINT, timeOfDay INTEGER, duration INTEGER,
       memberId INTEGER NOT NULL, plannedActivityGroupId VARCHAR(36), text VARCHAR, title VARCHAR, data VARCHAR, typeId INTEGER NOT NULL,
       colorId INTEGER, PRIMARY KEY (id)`,
      { updated: 'updated - 1000', typeId: '1', colorId: '1' },
    ),
  ),
  statements(
    1622821066647,
    'AddAnnotationColorTableDropAnnotationTypeAttribute',
    `CREATE TABLE AnnotationColor (id INTEGER NOT NULL, annotationTypeId INTEGER, darkHex VARCHAR, lightHex VARCHAR, display VARCHAR,
       updated BIGINT, PRIMARY KEY (id))`,
    'DROP TABLE IF EXISTS AnnotationTypeAttribute',
  ),
  statements(
    1622827618308,
    'AddAnnotationTypeTranslation',
    'CREATE TABLE AnnotationType_Translation (locale TEXT NOT NULL, id INTEGER NOT NULL, name TEXT, updated BIGINT NOT NULL, PRIMARY KEY (locale, id))',
    `CREATE TABLE AnnotationColor_Translation (locale TEXT NOT NULL, id INTEGER NOT NULL, display TEXT, updated BIGINT NOT NULL,
       PRIMARY KEY (locale, id))`,
  ),
  // Calendar annotations whose data is an empty text couldn't be read, because that isn't valid JSON.
  statements(1625075044011, 'CleanUpAnnotationData', "UPDATE Annotation SET data = NULL WHERE data = ''"),
]
